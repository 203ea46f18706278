// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useAuthModule, useOperateAuthModule, useRootStore, useToolsModule } from '@classroom/store';
import { FailureCodes, HttpFailure } from '@foundation/http';
import { toast } from '@foundation/ui/toast/toast';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { Whiteboard } from '@platform/whiteboard';
import { BoardService } from '../../services/board/board-service';
import type { RoomOptions } from '../../services/room-options';
import { member, openClass, OWN_ID } from '../../testing/open-class';
import { boardFileName, saveBoard } from './save-board';
import { useLeftBar } from './use-left-bar';
import { useSubWindowButtons } from './use-sub-window-buttons';
import { useToolsPanel } from './use-tools-panel';

// Each forbidden character becomes one underscore, while spaces inside stay: slash, colon, both
// quotes and the question mark make five. A leading run such as space and dot becomes a single
// one.
test.each([
  ['Maths', 'Maths_20260305.png'],
  ['a/b: "c"?', 'a_b_ _c___20260305.png'],
  [' .hidden', '_hidden_20260305.png'],
])('the board of lesson %j is saved as %j', (title, name) => {
  // Months count from 0, so 2 is March.
  expect(boardFileName(title, new Date(2026, 2, 5))).toBe(name);
});

test('each press on save ends with its own notice, and with the pen in hand', async () => {
  const events = new TinyEventEmitter<{ TEB_SNAPSHOT: [{ image: string }] }>();
  const known: Record<string, unknown> = { on: events.on.bind(events), setDrawEnable: vi.fn() };
  // Every method that isn't listed in `known` does nothing, so the real board service can run on
  // this board without a stub for each call.
  const board = new Proxy(known, { get: (_target, name: string) => known[name] ?? (() => {}) });
  const quorvoBoard = new BoardService(board as unknown as Whiteboard, {} as RoomOptions);
  const { root, shell } = openClass({
    services: { quorvoBoard, lesson: { getLessonData: () => ({ title: 'Maths' }) } },
  });
  const notices = { success: vi.spyOn(toast, 'success'), error: vi.spyOn(toast, 'error') };

  // Both presses come before any snapshot has arrived, so two saves are waiting at once.
  const first = saveBoard(root);
  const second = saveBoard(root);
  // This event has to settle the first save alone, with an error. The second one stays open for
  // the next snapshot.
  events.emit('TEB_SNAPSHOT', { image: '' });
  await first;
  expect(notices.error).toHaveBeenCalledOnce();
  events.emit('TEB_SNAPSHOT', { image: 'data:image/png;base64,AAAA' });
  // The save starts listening for the finished download only after some asynchronous steps, and a
  // message before that is lost. Each retry therefore sends it again, under the name that the save
  // waits for.
  await vi.waitFor(() => {
    const fileName = boardFileName('Maths', new Date());
    shell.receive('boardDownloadFinished', [{ state: 'completed', fileName }]);
    expect(notices.success).toHaveBeenCalledOnce();
  });
  await second;
  // The pen is taken away at the start of each save, so the last call must give it back, after a
  // failure as well as a success.
  expect(known.setDrawEnable).toHaveBeenLastCalledWith(true);
});

const RESPONDER = 2;
const RANDOM_SELECT = 4;

test('a tool opens once, with the leave of the server, and for somebody', async () => {
  const ToolService = {
    checkToolAuthWithoutRole: vi.fn(async () => ({ token: 'token' })),
    addTool: vi.fn(async () => ({ unique_key: 'k1' })),
  };
  const { messages, enter } = openClass({ services: { ToolService } });
  const { switchTool } = enter(useToolsPanel);
  // Nobody is there to be selected yet, so the server isn't even asked.
  await switchTool(RANDOM_SELECT);
  expect(ToolService.checkToolAuthWithoutRole).not.toHaveBeenCalled();

  // Refuses one request only; the later ones get the token again.
  ToolService.checkToolAuthWithoutRole.mockRejectedValueOnce({ msg: 'Not you' });
  const error = vi.spyOn(toast, 'error');
  await switchTool(RESPONDER);
  expect(error).toHaveBeenCalledWith('Not you');
  expect(useToolsModule().responder.isOpen).toBe(false);

  useOperateAuthModule().addNewUser(member('s1'));
  // Two presses at once and a third after them must come to one stored tool and one message. That
  // message carries the key from `addTool` and the token from the permission check.
  await Promise.all([switchTool(RANDOM_SELECT), switchTool(RANDOM_SELECT)]);
  await switchTool(RANDOM_SELECT);
  expect(ToolService.addTool).toHaveBeenCalledOnce();
  expect(messages.sent).toEqual([
    { type: Kinds.RANDOM_SELECT_MSG, data: { action: 'open', key: 'k1', token: 'token', user: OWN_ID } },
  ]);
});

test('a tool whose opening had no answer is there for everybody, though the server says so only later', async () => {
  // The opening waits between its attempts, and fake time spares the test those seconds.
  vi.useFakeTimers();
  // No answer leaves it unknown whether the server stored the tool, unlike a refusal. The state of
  // the tools has to settle it.
  const silence = new HttpFailure({ url: '', msg: 'Failed to fetch', code: FailureCodes.NO_ANSWER });
  // What the server lists later: the operator is the user himself, which marks the tool as his own
  // opening.
  const stored = { tools_type: 3, unique_key: 'k1', operate_user_id: OWN_ID };
  const ToolService = {
    checkToolAuthWithoutRole: async () => ({ token: 'token' }),
    addTool: vi.fn().mockRejectedValue(silence),
    getToolState: vi
      .fn()
      .mockRejectedValueOnce({ msg: 'Busy' })
      .mockResolvedValue({ list: [stored] }),
  };
  const { messages, enter } = openClass({
    services: { ToolService, user: { getUserInfo: () => ({ user_id: OWN_ID }) } },
  });
  useOperateAuthModule().addNewUser(member('s1'));
  // Not awaited, because it can't finish before the time is moved on below.
  void enter(useToolsPanel).switchTool(RANDOM_SELECT);
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  // Although `addTool` never succeeds and the first look at the state fails, the others are told
  // exactly once.
  expect(messages.sent.map(({ data }) => data.action)).toEqual(['open']);
});

test('a right for all is shown as before when nobody heard of it, and as asked when a colleague was faster', async () => {
  const { messages, enter } = openClass({
    lessonState: 1,
    services: { quorvoCourseWare: new TinyEventEmitter<{ useShareScreen: [] }>() },
  });
  const { changeAuth, hasAllBoards } = enter(() => useLeftBar(() => {}));
  const { commit } = useAuthModule();
  // Starts the change, waits for its dialog, lets `meanwhile` act while the question is still
  // open, and then agrees.
  const confirm = async (meanwhile = () => {}) => {
    const done = changeAuth(Kinds.AUTH_BOARD_MSG);
    await vi.waitFor(() =>
      expect(document.querySelector('[role="alertdialog"], [role="dialog"]')).toBeTruthy(),
    );
    meanwhile();
    document.querySelector<HTMLButtonElement>('[data-kind="primary"], .primary')!.click();
    await done;
  };
  // The message to the class fails, so the switch has to stay off even though the user agreed.
  messages.outcome = 'Fail';
  await confirm();
  messages.outcome = 'Success';
  expect(hasAllBoards.value).toBe(false);
  await confirm();
  expect(hasAllBoards.value).toBe(true);
  // The user asks to turn the right off, and a colleague does so while the dialog is open.
  // Agreeing must leave it off: flipping the value found by then would turn it on again.
  await confirm(() => commit('setAuthObj', { type: Kinds.AUTH_BOARD_MSG, status: false }));
  expect(hasAllBoards.value).toBe(false);
});

test('the discussion opens at the next press, also after its window was closed twice', async () => {
  const { shell, enter } = openClass();
  // The window counts as created already, so a press only has to show or hide it.
  useRootStore().commit('setSubWinCreated', 'bigClassInteraction');
  const { toggleComment, isDiscussionShown, leave } = enter(useSubWindowButtons);
  await toggleComment();
  shell.receive('interaction-hide');
  // A second hide in a row must not flip the state back to shown.
  shell.receive('interaction-hide');
  expect(isDiscussionShown.value).toBe(false);
  await toggleComment();
  const changes = shell.sent.filter(({ channel }) => channel === 'bigClassDisplayWindow');
  // Had the state gone wrong, the second press would have sent a hide for a window that is already
  // closed.
  expect(changes.map(({ values }) => (values[1] as { type: string }).type)).toEqual(['show', 'show']);
  leave();
});
