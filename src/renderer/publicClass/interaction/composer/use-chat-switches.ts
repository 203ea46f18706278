/*
 * Reads, changes and follows the three switches that rule what viewers may do in the chat. The
 * room store holds their values, which come from three sides: a press here, a telling from the
 * room and an answer of the server. `changes` counts the first two, so that an answer asked for
 * before them is not taken for the present state. A press is stored at the server first, then set
 * here and told to everybody.
 */
import { ref } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { failureText, InStep, leaveTrace } from '@foundation/http';
import { newestAnswer } from '@foundation/utilities/latest-only';
import { t, type TextKey } from '@foundation/language';
import { toast } from '@foundation/ui';
import { ChatKind, type LiveSystemRecords } from '@common/live-messages';
import { usePublicClass } from '../../page';
import { discussionCommands, liveCommands, ownLive } from '../../services/api';
import { storeAndTell } from '../../services/chat/store-and-tell';
import { usePublicClassStore, useRoomModule } from '../../store';
import { composerText } from './texts';

type SwitchName = 'show_on_wall' | 'can_record' | 'forbid_talk';
/** Off, on. */
type Pair<Value> = readonly [off: Value, on: Value];

/**
 * The pairs are indexed by the new state. Switching `forbid_talk` to 1 tells 'forbidTalk' and
 * shows 'l_forbidTalkOpen'; 0 takes the first of each pair.
 */
interface ChatSwitch {
  title: TextKey;
  actions: Pair<keyof LiveSystemRecords>;
  store: (isOn: 0 | 1) => Promise<unknown>;
  /** To this teacher, and to everybody in the chat. */
  done: Pair<TextKey>;
  notice: Pair<TextKey>;
  log: string;
}

/**
 * Read at each request, so a change of the room's data counts at once.
 */
const roomId = () => useRoomModule().roomInfo.group_id;

const SWITCHES: Record<SwitchName, ChatSwitch> = {
  show_on_wall: {
    title: 'l_onWall',
    actions: ['cancelOnWall', 'showOnWall'],
    store: (show_on_wall) => discussionCommands.onWall({ room_id: roomId(), ...ownLive(), show_on_wall }),
    done: ['l_onWallClose', 'l_onWallOpen'],
    notice: ['l_onWallCloseTip', 'l_onWallOpenTip'],
    log: '上墙讨论开关',
  },
  can_record: {
    title: 'l_canRecord',
    actions: ['cancelCanRecord', 'showCanRecord'],
    store: (can_record) => discussionCommands.canRecord({ room_id: roomId(), ...ownLive(), can_record }),
    done: ['l_recordClose', 'l_recordOpen'],
    notice: ['l_recordCloseTip', 'l_recordOpenTip'],
    log: '评论区管理（语音）',
  },
  forbid_talk: {
    title: 'l_forbidTalk',
    actions: ['cancelAllForbid', 'forbidTalk'],
    store: (action) => discussionCommands.forbidden({ alive_id: ownLive().alive_id, action }),
    done: ['l_forbidTalkClose', 'l_forbidTalkOpen'],
    notice: ['l_forbidTalkCloseTip', 'l_forbidTalkOpenTip'],
    log: '评论区管理（禁言）',
  },
};

/**
 * The order of the keys above is the order in which the switches are listed.
 */
const names = Object.keys(SWITCHES) as SwitchName[];

/** The viewers' rights in the chat. The server keeps them, and everybody in the live is told. */
export function useChatSwitches() {
  const { quorvoTim, sensorsLogService, quorvoErrorReport } = usePublicClass().services;
  const room = useRoomModule();
  const busy = ref<SwitchName>();
  // Only the number 1 counts as on, so `setSwitch` turns each value into a number first.
  const isOn = (name: SwitchName) => room.roomInfo[name] === 1;
  const setSwitch = (key: SwitchName, value: unknown) =>
    room.setOperationSwitch({ key, value: Number(value) });
  let changes = 0;
  const ask = newestAnswer();
  async function load(): Promise<void> {
    // If this is 3 and a telling raises `changes` to 4 before the answer comes, the answer is
    // dropped and the server is asked again.
    const before = changes;
    const isNews = ask();
    const info = await liveCommands.getRoundTableData();
    // The answer may be older than what has been stored or told meanwhile.
    if (before !== changes) return load();
    if (isNews()) for (const key of names) setSwitch(key, info[key]);
  }
  const inStep = new InStep(load);
  /** Of two teachers the slower one may tell last what the other has undone: the server knows. */
  const hear = (key: SwitchName) => (value: 0 | 1) => {
    // Counted before the new load begins, so a load that is already under way asks again instead
    // of undoing what was just heard.
    changes += 1;
    setSwitch(key, value);
    void inStep.update();
  };

  endWithScope(
    quorvoTim.on('change_show_on_wall', hear('show_on_wall')),
    quorvoTim.on('change_can_record', hear('can_record')),
    quorvoTim.on('change_forbid_talk', hear('forbid_talk')),
    // Another teacher may have changed them while the messages were cut off.
    quorvoTim.on('txIm-enter-room', () => void inStep.update()),
  );

  async function change(name: SwitchName, state: 0 | 1): Promise<void> {
    const { store, actions } = SWITCHES[name];
    // A refusal throws at the first step, so neither the count nor the switch changes here.
    // Counting after the store makes a load that began earlier ask again, as its answer may still
    // hold the old value.
    const send = async () => {
      await store(state);
      changes += 1;
      setSwitch(name, state);
    };
    // Loads before it compares: the value set by `send` would otherwise confirm itself, even if a
    // colleague has undone it at the server.
    const isStored = async () => {
      await load();
      return isOn(name) === Boolean(state);
    };
    const tell = () => quorvoTim.sendSysIm({ system_type: 0, system_action: actions[state] } as never);
    await storeAndTell(send, isStored, tell);
  }

  function report(name: SwitchName, api_code: 0 | 1, msg = ''): void {
    const { wy_roomid, user_id } = room.roomInfo;
    quorvoErrorReport.report({ api_url: `change_${name}`, api_msg: { wy_roomid, user_id, msg }, api_code });
  }

  async function toggle(name: SwitchName): Promise<void> {
    // One mark serves all three switches. A press during a change is dropped, not kept for later.
    if (busy.value) return;
    busy.value = name;
    // Settled before the first wait, so what is heard during the change doesn't turn the press
    // into its opposite.
    const state = isOn(name) ? 0 : 1;
    const { done, notice, log } = SWITCHES[name];
    try {
      await change(name, state);
      toast.info(t(done[state]));
      if (name === 'forbid_talk') report(name, state);
      sensorsLogService.click(log, { open_state: state ? '开' : '关' });
      const message = { content: t(notice[state]), content_type: ChatKind.text, send_area: 0 };
      // Only a courtesy: the switch itself has reached everybody.
      quorvoTim.sendNormalIm(message).catch(leaveTrace);
    } catch (error) {
      // The code is the opposite of the wanted state: a failure to switch on reports 0, a failure
      // to switch off 1.
      report(name, state ? 0 : 1, String(error));
      toast.error(composerText('notSwitched', { name: t(SWITCHES[name].title), reason: failureText(error) }));
    } finally {
      // Runs after a failure, too; otherwise one refusal would block every later press.
      busy.value = undefined;
    }
  }

  /** Nobody writes or speaks while everybody is muted. */
  const isBarred = (name: SwitchName) => name !== 'forbid_talk' && isOn('forbid_talk');
  return {
    // A function, so `isDaviv` is read at each call; where it is set, muting everybody is the one
    // switch offered.
    names: () => (usePublicClassStore().isDaviv ? names.filter((name) => name === 'forbid_talk') : names),
    titleOf: (name: SwitchName) => t(SWITCHES[name].title),
    isOn,
    isBarred,
    busy,
    toggle,
  };
}
