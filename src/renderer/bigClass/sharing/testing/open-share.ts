/*
 * Puts one member into a class where `useScreenCapture` runs against a fake engine, server and
 * shell, and returns the handles by which a test plays the other side. Members are stored before
 * the composable starts, so it knows them from the beginning. Tests send in orders, shell events
 * or engine events and then read the store, the spies or `screenName`. Fake timers must be on,
 * because `flush` moves their clock.
 */
import { vi } from 'vitest';
import { ref } from 'vue';
import { ImCustomMsgKinds as Kinds, type ShareOrder } from '@classroom/constants';
import { useUsersModule } from '@classroom/store';
import type { RoleCode } from '@common/records';
import type { FakeShellOptions } from '@foundation/testing/fake-shell';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { CAPTURED } from '@platform/av-engine/constants';
import { member, openClass } from '../../testing/open-class';
import { useScreenCapture } from '../use-screen-capture';

const SHARE = Kinds.SCREEN_SHARE_MSG;
/**
 * Advancing by nothing still runs the timers that are due and lets pending promises settle,
 * without reaching any later delay.
 */
export const flush = () => vi.advanceTimersByTimeAsync(0);

/** Two teachers and three students, the last one with a phone. */
const MEMBERS = [
  member('t', { role: 0 }),
  member('b', { role: 0 }),
  member('s1'),
  member('s2'),
  member('s3', { terminal_type: 3 }),
];

/** The engine's part of a share; `screenName` is what is captured. */
const createScreens = () =>
  Object.assign(new TinyEventEmitter<Record<string, any[]>>(), {
    screenName: '',
    // `7`, the default of `choose`, has to be in this list, or the picker would refuse it as no
    // longer there.
    onStartScreenCapture: () => Promise.resolve([{ sourceId: '1' }, { sourceId: '7' }]),
    onSelectScreenCapture(id: string) {
      // `this` is the emitter, onto which `Object.assign` has copied these members, so tests read
      // the same `screenName`.
      this.screenName = id;
      return true;
    },
    stopScreenCapture() {
      this.screenName = '';
    },
    startRemoteSubStreamView() {},
    stopRemoteSubStreamView() {},
    setRemoteSubStreamViewFillMode() {},
  });

/**
 * Built anew for every room, so neither call counts nor replaced answers carry over to the next
 * test.
 */
const createServices = (ownId: string, sharer: string) => ({
  quorvoTrtc: {
    screens: createScreens(),
    sendCustomCmdMsg: vi.fn(),
    switchAnchorRole: vi.fn(),
    switchAudienceRole() {},
  },
  remoteControl: { sendToRobot: vi.fn() },
  ToolService: {
    getSingleScreenShareDetail: vi.fn().mockResolvedValue({ controller_id: sharer }),
    getMultiScreenShareDetail: vi.fn().mockResolvedValue({ puppet_id: ownId }),
    setSingleScreenShare: vi.fn().mockResolvedValue({}),
    setMultiScreenShareDetail: vi.fn().mockResolvedValue({}),
  },
});

/** One member's side of the shared screens; `sharer` is who shares by the server's record. */
export function openShare(
  ownId: string,
  role: RoleCode,
  sharer = '',
  answers: FakeShellOptions['answers'] = {},
) {
  const room = openClass({
    userId: ownId,
    role,
    services: createServices(ownId, sharer),
    shell: {
      answers: { windowInfo: () => false, ...answers },
      settings: { currentWindowIds: { bigClassScreenShareWindowSelect: 4 } },
    },
  });
  useUsersModule().commit('initUsers', Object.fromEntries(MEMBERS.map((one) => [one.user_id, one])));
  const events = {
    startScreenCapture: vi.fn(),
    stopScreenCapture() {},
    showHelper() {},
    shareFailedTip() {},
    preHandle() {},
  };
  const view = ref(document.createElement('div'));
  const shown = room.enter(() => useScreenCapture(view, events));
  const { screens } = room.services.quorvoTrtc;

  return {
    ...room,
    ...shown,
    events,
    view,
    screens,
    // Passes for an order from the class, whereas `isHeard` confirms one that this client has sent
    // itself.
    hear: (action: ShareOrder['action'], content: ShareOrder['content'], config?: ShareOrder['config']) =>
      room.messages.receive(SHARE, { action, content, config }),
    /** The own order has reached the class. */
    isHeard: (data: ShareOrder) => room.messages.emit(`sendCustomSuccess-${SHARE}`, { data }),
    // Stops short of the capture, so that a test can cancel or look at the state before calling
    // `captures`.
    async choose(selectScreenId = '7') {
      room.shell.receive('confirm-share', [{ selectScreenId, isShareSound: false, tabType: 'screen' }]);
      await flush();
    },
    async captures(source: number = CAPTURED.screen) {
      screens.emit('on-screen-capture-started', source);
      await flush();
    },
    /** How often the choice of a screen was opened. */
    questions: () => room.shell.sent.filter(({ channel }) => channel === 'bigClassDisplayWindow').length,
    /** Messages to the class about the own screen. */
    statuses: () => room.messages.sent.map(({ data }) => data.content?.newCurrentSwitchStatus),
  };
}
