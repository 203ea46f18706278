// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextTick, ref } from 'vue';
import { subWindowIpc } from '@classroom/bridge';
import { KEPT_LINES, useOperateAuthModule, usePersonalInfoModule, useStudentModule } from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { createPage } from '@foundation/page';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import type { SendRequest } from '@classroom/chat';
import { storeDraft, storedDraft } from './composer/draft';
import MentionList from './composer/MentionList.vue';
import { useComposer } from './composer/use-composer';
import MessageRow from './messages/MessageRow.vue';
import { useHistory } from './messages/use-history';
import { useMentionTip } from './messages/use-mention-tip';

// Lets the tests pass the time limits without waiting for them.
beforeEach(() => {
  vi.useFakeTimers();
});
// Drafts live in the storage and fields in the body; whatever stayed there would reach the next
// test.
afterEach(() => {
  vi.useRealTimers();
  localStorage.clear();
  document.body.replaceChildren();
});

/**
 * Runs a composable in a view with a fresh store. The store must be active before `use` is called,
 * since the composables fetch their modules at once.
 */
function enter<Result>(use: () => Result) {
  const { shell } = setPageStage({}, { settings: { currentWindowIds: { bigClass: 2 } } });
  setActivePinia(createPinia());
  const view = enterView(use, createPage({ ipc: subWindowIpc, services: {} } as never));
  // Reads the list anew at each call, so that later requests are seen too. Window 2 is the class
  // page, as set above.
  const requests = () =>
    shell.sent.filter(({ to }) => to === 2).map(({ values }) => values[0] as { data: SendRequest });
  return { ...view, shell, requests };
}

/** The composer in a window that finds this draft. */
const compose = (element: HTMLElement, draft: Parameters<typeof storeDraft>[0]) =>
  enter(() => {
    // Stored before the composer is mounted, because it looks for a draft only then.
    storeDraft(draft);
    return useComposer(ref(element), () => {});
  });

test('a page of the history that never comes can be asked for again', async () => {
  const { load, hasFailed, requests, leave } = enter(() => useHistory(ref(false)));
  // `useHistory` has already asked once by itself. Its timer is started by a watcher, which runs
  // only after this tick; without it, advancing the clock would find no timer.
  await nextTick();
  // Ignored while the first request is open, hence still one request below.
  load();
  expect(requests()).toHaveLength(1);
  // Exactly the time that `useHistory` waits before it reports a failure.
  vi.advanceTimersByTime(15_000);
  expect(hasFailed.value).toBe(true);
  load();
  expect(requests()).toHaveLength(2);
  leave();
});

test('messages that made room for lines about members can be loaded again', async () => {
  const { load, requests, shell, leave } = enter(() => useHistory(ref(false)));
  const message = { id: '1001-lu_2-1', realId: '1', userId: 'lu_2', nick: 'Li', avatar: '', content: 'Hi' };
  const chat = useStudentModule();
  chat.commit('getHistoryDisMsg', [{ ...message, interact_id: 7 }]);
  // Says that the history is complete, which blocks `load` until the list gets shorter.
  shell.receive('getHistoryMsgFinish', [{ hasMore: false }]);
  // Fills the list with lines about members, so that trimming pushes out the only message.
  for (let number = 0; number < KEPT_LINES; number += 1) {
    chat.commit('pushAllMsgList', { type: 200, text: 'Li is here', id: number, userIds: [String(number)] });
  }
  load();
  expect(requests()).toHaveLength(1);
  // The watcher must first see the long list. Otherwise it would compare the trimmed length with
  // the one from the beginning and notice no loss.
  await nextTick();
  chat.commit('trimMsgLists');
  await nextTick();
  load();
  // No message is left, so the newest ones are asked for.
  expect(requests()[1]).toEqual({ actionType: 'getHistoryMsg' });
  chat.commit('getHistoryDisMsg', [message]);
  expect(chat.allMsgList[0]).toMatchObject({ content: 'Hi' });
  leave();
});

// Each row gives the sender, the address and whether an image is expected. The first and the
// fourth share one address and differ only in the sender.
test.each([
  ['a student’s drawing, which can freeze the page', 'lu_2', 'https://files.velmora.example/b.svg', false],
  ['one in its own address', 'lu_2', 'data:image/svg+xml,<svg/>', false],
  ['a student’s photo', 'lu_2', 'https://files.velmora.example/b.jpg', true],
  ['a teacher’s drawing', 'lt_1', 'https://files.velmora.example/b.svg', true],
  ['the own picture on its way', 'lu_1', 'data:image/png;base64,AA==', true],
])('%s is loaded: %s %s %s', (_what, userId, content, isLoaded) => {
  setPageStage();
  setActivePinia(createPinia());
  // Makes "lu_1" the user himself, so that the last row is his own picture and "lu_2" is somebody
  // else.
  usePersonalInfoModule().commit('setUserInfo', { user_id: 'lu_1' });
  const message = { id: '1', realId: '1', userId, nick: '', avatar: '', type: 27 };
  const text = JSON.stringify([{ type: 101, content, name: '' }]);
  const props = { message: { ...message, content: text } as never };
  const row = mount(MessageRow, { props });
  expect(row.findAll('.picture img')).toHaveLength(isLoaded ? 1 : 0);
  row.unmount();
});

test('a draft keeps its pictures, which are not written anew with each letter', () => {
  setPageStage();
  // The spy still writes, so the draft can be read back at the end.
  const write = vi.spyOn(Storage.prototype, 'setItem');
  const picture = { kind: 'picture', address: 'data:image/png;base64,AA==', name: 'a.png' } as const;
  const draftOf = (text: string) => ({ parts: [picture, { kind: 'text', text } as const] });
  storeDraft(draftOf('H'));
  storeDraft(draftOf('Hi'));
  // The second call finds the same list of addresses and skips writing it. The draft itself is
  // written both times, but with empty addresses.
  expect(write.mock.calls.filter(([, value]) => value.includes(picture.address))).toHaveLength(1);
  // The address is back in its place: reading joins the words with the pictures stored apart.
  expect(storedDraft()).toMatchObject(draftOf('Hi'));
});

// In both cases "And" is written while "Hello" is underway. A failure puts "Hello" and a line
// break before it; a refusal leaves "And" alone.
test.each([
  ['a message that failed comes back, before the next one', 'failed', 'Hello\nAnd'],
  ['refused words stay in the list alone', 'sensitiveWord', 'And'],
])('%s', (_what, type, left) => {
  const element = document.body.appendChild(document.createElement('div'));
  const quote = { srcId: '1', srcUserId: 'lu_2', srcUserName: 'Li', srcContent: 'Why?' };
  const composer = compose(element, { parts: [{ kind: 'text', text: 'Hello' }], quote });
  composer.send();
  expect(element.textContent).toBe('');
  element.append('And');
  // The answer must carry the id of the request, or the composer takes it for a late one and
  // leaves the draft underway.
  const { sendId } = composer.requests()[0]!.data;
  const content = type === 'sensitiveWord' ? { realId: '1', type: 1, content: 'Hello' } : undefined;
  composer.shell.receive('sendMsgFail', [{ sendId, type, content }]);
  expect(element.textContent).toBe(left);
  // The quote returns in both cases, even when the words don't.
  expect(composer.quote.value).toEqual(quote);
  expect(composer.underway.value).toBeUndefined();
  // A refusal adds two lines, the message and the tip about it; a failure adds none.
  expect(useStudentModule().allMsgList).toHaveLength(content ? 2 : 0);
  composer.leave();
});

test('a message that never went out fails with the class page, and is a draft again in the next window', async () => {
  const element = document.body.appendChild(document.createElement('div'));
  const composer = compose(element, { parts: [{ kind: 'text', text: 'Hello' }] });
  const chat = useStudentModule();
  composer.send();
  const message = { id: 'l-me-1', realId: '1', userId: '', nick: '', avatar: '', content: 'Hello', state: 3 };
  // Has to be in the list before "afterSubmitted" arrives, because the composer then takes the
  // latest own message for the one it sent.
  chat.commit('pushNewDisMsg', { ...message, type: 1 } as never);
  composer.shell.receive('afterSubmitted', [composer.requests()[0]!.data.sendId]);
  expect([element.textContent, storedDraft()?.unsent]).toEqual([
    '',
    [{ realId: '1', parts: [{ kind: 'text', text: 'Hello' }] }],
  ]);
  // Marks the held messages as failed. They stay held, since a failed message hasn't gone out
  // either.
  composer.shell.receive('resend-init-data', []);
  expect(chat.discussMsgList[0]!.state).toBe(1);
  // This state is not among the unsent ones, so the message is let go.
  chat.commit('setMsgState', { realId: '1', state: 2 });
  // The watcher on the message's state runs after this tick; with nothing left to keep, it clears
  // the stored draft.
  await nextTick();
  expect(storedDraft()).toBeUndefined();
  composer.leave();
});

test('of the last window’s messages only those are drafts again that the server does not have', () => {
  const element = document.body.appendChild(document.createElement('div'));
  const unsent = ['1', '2'].map((realId) => ({
    realId,
    parts: [{ kind: 'text', text: `Text ${realId}` } as const],
  }));
  // Until the server has told, both stay unsent and the field stays empty, so that nothing is
  // offered for sending twice.
  const { shell, requests, leave } = compose(element, { parts: [], unsent });
  expect([element.textContent, requests()]).toEqual([
    '',
    [{ actionType: 'findStored', data: { realIds: ['1', '2'] } }],
  ]);
  // The server has "1", so that one is dropped and only the text of "2" returns to the field.
  shell.receive('foundStored', [{ realIds: ['1'] }]);
  expect([element.textContent, storedDraft()?.unsent]).toEqual(['Text 2', []]);
  leave();
});

test('a reply begins with its author, once, also when "reply" was pressed twice', () => {
  const element = document.body.appendChild(document.createElement('div'));
  const insert = vi.fn();
  // The field inserts through this call; the mock catches the markup, its third argument.
  Object.assign(document, { execCommand: insert });
  const { reply, leave } = enter(() => useComposer(ref(element), () => {}));
  const quote = { srcId: '1', srcUserId: 'lu_2', srcUserName: 'Li', srcContent: 'Why?' };
  reply(quote, 'Li');
  // A copy of the quote, which shows that the message's id is compared and not the object.
  reply({ ...quote }, 'Li');
  // One call for both replies, with the mention and the blank after it inserted together.
  expect(insert.mock.calls.map(([, , markup]) => markup)).toEqual([expect.stringMatching(/>@Li<.* $/)]);
  leave();
});

test('whoever joins the class does not change which member is about to be mentioned', async () => {
  setPageStage();
  setActivePinia(createPinia());
  const { addNewUser } = useOperateAuthModule();
  const join = (user_id: string) =>
    addNewUser({ user_id, user_name: user_id, role: 1, is_online: 1 } as MemberRecord);
  ['lu_1', 'lu_2'].forEach(join);
  const list = mount(MentionList, { props: { words: '' } });
  const press = (key: string) => list.vm.press(new KeyboardEvent('keydown', { key }));
  // Moves from "lu_1" to "lu_2", which has to stay chosen although "lu_3" joins before Enter is
  // pressed.
  press('ArrowDown');
  join('lu_3');
  // Gives the list time to take in the new member; without it, Enter would meet the old list.
  await nextTick();
  press('Enter');
  expect(list.emitted('choose')).toMatchObject([[{ user_id: 'lu_2' }]]);
});

test('a message that was recalled calls nobody any more', () => {
  const { unseen, shell, leave } = enter(useMentionTip);
  const chat = useStudentModule();
  for (const realId of ['1', '2']) {
    const message = {
      id: realId,
      realId,
      userId: 'lu_2',
      nick: 'Li',
      avatar: '',
      type: 27,
      content: '',
    } as const;
    // Comes before the event, because the tip looks the message up in the list by its `realId` and
    // ignores one it can't find.
    chat.commit('pushNewDisMsg', message);
    shell.receive('getAtReplyMsg', [{ message }]);
  }
  // The tip still holds both messages, but leaves out the one that is now marked as recalled.
  chat.commit('revokeMsg', { realId: '1', userId: 'lu_2' });
  expect(unseen.value).toEqual(['2']);
  leave();
});
