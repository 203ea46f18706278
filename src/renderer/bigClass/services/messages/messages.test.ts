/*
 * Runs the real message service and sender check between two fake channels, the IM group and the
 * gateway. A test plays the network by emitting room and message events on the fakes and by
 * choosing what their send mocks answer, then reads the result from the service's events or from
 * the calls the mocks received. The stores, fakes and service are rebuilt before every test, so
 * listeners and mock answers end with the test that set them. Messages are judged by the members'
 * list in the store, which `loadMembers` changes as a server's answer would. Look-up timing,
 * sending order per member and whiteboard rights are also tested directly.
 */
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Flag, MemberRecord } from '@common/records';
import { wait } from '@common/wait';
import { ImCustomMsgKinds as Kinds, type ClassMessage } from '@classroom/constants';
import { useOperateAuthModule, useUsersModule, usePersonalInfoModule } from '@classroom/store';
import { installFakeShell } from '@foundation/testing/fake-shell';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { newInstance } from '@platform/whiteboard/ownership';
import type { RoomOptions } from '../room-options';
import { ClassMessageService } from './class-message-service';
import { MemberLookUps } from './member-look-ups';
import { mayDraw } from './message-rights';
import { createSenderCheck } from './sender-check';
import { tellRoom } from './tell-room';

vi.mock('@foundation/reports', () => ({
  bigClassKpiReport: vi.fn(),
  reportError: vi.fn(),
  ErrorTypes: { LOST_CHAT_MESSAGE: 12000 },
}));

const ROOM = 'room';
/**
 * What IM answers when it has accepted a message; in these tests `undefined` in its place is a
 * refusal.
 */
const TAKEN = { code: 0, data: { message: {} } };
/**
 * Shared by all tests and never reset, so no two generated ids are the same, even across the two
 * channels.
 */
let number = 0;

class FakeGroup extends TinyEventEmitter<any> {
  enterRoom = vi.fn();
  sendGroupMsg = vi.fn();
  resendMsg = vi.fn();
  createTextMsg = (text: string) => this.message({ text });
  /**
   * `userId` is the addressee here, not the sender: left out, the message goes to the room; given,
   * it goes to that one member.
   */
  createCustomMsg = ({ type, data, userId = ROOM }: { type: string; data: string; userId?: string }) =>
    this.message({ data, description: type, extension: 'custom-system-message' }, userId);
  /**
   * The part after the second dash is the one both channels share as `realId`: `1-2-7` has the
   * real id `7`. The sender defaults to `lt_1`, the user these tests are logged in as.
   */
  message(payload: object, to = ROOM, from = 'lt_1'): any {
    return { ID: `1-2-${++number}`, from, to, nick: '', avatar: '', payload };
  }
  /**
   * Plays a message that comes in from another member. The kind travels as text in `description`
   * and the data as JSON; the message is returned so that a test can build a second copy with the
   * same id.
   */
  receive(type: number, data: object, from: string): any {
    const message = this.message({ data: JSON.stringify(data), description: String(type) }, ROOM, from);
    this.emit('txIm-get-customMsg', message);
    return message;
  }
}
class FakeGateway extends TinyEventEmitter<any> {
  enterRoom = vi.fn();
  sendMsg = vi.fn();
}

let group: FakeGroup;
let gateway: FakeGateway;
let messages: ClassMessageService;
let isMuted: boolean;
let loadMembers: ReturnType<typeof vi.fn<() => Promise<void>>>;

/**
 * A student who is online, with his id as his name. `on_platform` and the `is_forbid_…` fields
 * stay undefined, which the rules read as not on the podium and nothing forbidden.
 */
const member = (user_id: string, fields: Partial<MemberRecord> = {}) =>
  ({ user_id, user_name: user_id, role: 1, is_assistant: 0, is_online: 1, ...fields }) as MemberRecord;

// Pinia has to be active before the first store is used, and the user and members are in place
// before the service enters the room. Neither channel is reported as joined yet; a test does that
// by emitting the enter-room events.
beforeEach(() => {
  installFakeShell();
  setActivePinia(createPinia());
  usePersonalInfoModule().initUserInfo({ user_id: 'lt_1', role: 0 });
  const members = [
    member('lu_1'),
    member('lu_2', { on_platform: 1, is_forbid_board: 0 }),
    member('la_1', { is_assistant: 1 }),
    member('lt_1', { role: 0 }),
    member('lt_2', { role: 0 }),
  ];
  for (const one of members) useOperateAuthModule().addNewUser(one);
  group = new FakeGroup();
  gateway = new FakeGateway();
  // By default the server knows one member more than the list, `lu_9`, who may not draw. Anybody
  // else who is missing, such as `nobody`, is still missing after a look-up.
  loadMembers = vi.fn(async () => useOperateAuthModule().addNewUser(member('lu_9', { is_forbid_board: 1 })));
  isMuted = false;
  // The arrow function reads the variable at each check, so a test can mute everybody after the
  // service has been built.
  const check = createSenderCheck(new MemberLookUps(loadMembers), () => isMuted);
  messages = new ClassMessageService(group as never, gateway as never, check);
  messages.enterRoom({ roomId: ROOM } as RoomOptions);
});

/**
 * Listens before it sends, so that an immediate result isn't missed. Listeners of an earlier call
 * in the same test stay on, but their promise is settled and later events don't change it.
 */
const outcome = (kind: 4 | 5 = Kinds.FORBIDDEN_WORD_MSG, userId?: string) =>
  new Promise<string>((resolve) => {
    messages.on('sendCustomSuccess', () => resolve('sent'));
    messages.on('sendCustomFail', () => resolve('failed'));
    const data = { userId: 'lu_1', stateType: 'is_forbid_words', flag: 1 as Flag };
    messages.sentCustomMsg({ type: kind, data, userId } as never);
  });

/**
 * The flag says whether the microphone is forbidden, so it is the reverse of `all`: `toAll(true)`
 * carries 0 and `toAll(false)` carries 1.
 */
const toAll = (all: boolean) => ({ all, flag: all ? 0 : 1 }) as const;
/**
 * Flag 1 shuts this member's microphone, flag 0 opens it.
 */
const toOne = (user_id: string, flag: Flag) =>
  ({ userInfo: member(user_id), stateType: 'is_forbid_microphone', flag }) as const;
const carousel = (isOpenCarousel: boolean) => ({ action: 'sync-carousel', carouselData: { isOpenCarousel } });
const ALL_MAY_WRITE = { flag: false, userInfo: { userId: 'lt_1', userName: 'Lin' } };
// `said` happens while only the gateway is joined; `heard` is what IM must still deliver
// afterwards. A string is a text of this user, an entry with `from` comes in from somebody else,
// one with `data` is a complete message, and the rest are data of the row's `kind`, or of
// `AUTH_MIC_MSG` if it names none. For example, opening `lu_1`, opening `lu_2` and shutting `lu_1`
// leaves two orders, since the last one replaces the first.
test.each([
  { what: 'each text', said: ['a', 'b'], heard: ['a', 'b'] },
  { what: 'the last order to all', said: [toAll(false), toAll(true)], heard: [toAll(true)] },
  {
    what: 'the last order about each member',
    said: [toOne('lu_1', 0), toOne('lu_2', 0), toOne('lu_1', 1)],
    heard: [toOne('lu_2', 0), toOne('lu_1', 1)],
  },
  {
    what: 'no order that a colleague has changed',
    said: [toOne('lu_1', 0), { from: 'la_1', ...toAll(false) }, toOne('lu_2', 0)],
    heard: [toOne('lu_2', 0)],
  },
  {
    what: 'no order to all that one of them has changed',
    said: [toAll(true), { from: 'lu_1', ...toOne('lu_1', 1) }],
    heard: ['half-heard'],
  },
  {
    what: 'no right that came anew with the podium',
    said: [toOne('lu_1', 1), { from: 'la_1', kind: Kinds.UPTO_PLATFORM_MSG, ...toOne('lu_1', 1) }],
    heard: [],
  },
  {
    what: 'nothing of a share that has ended',
    kind: Kinds.SCREEN_SHARE_MSG,
    said: [{ action: 'launch' }, { action: 'switch' }, { from: 'la_1', action: 'quit' }],
    heard: [],
  },
  {
    what: 'no end of a timer after the next has begun',
    kind: Kinds.COUNTDOWN_MSG,
    said: [{ actionType: 'stop' }, { from: 'la_1', actionType: 'start' }],
    heard: [],
  },
  {
    what: 'no end of a race after the next has begun',
    kind: Kinds.SHOW_RESPONDER_MSG,
    said: [{ action: 'close' }, { action: 'start' }],
    heard: [{ action: 'start' }],
  },
  {
    what: 'no question from before the class after its end',
    said: [
      { type: Kinds.SET_ANSWER_BEFORE_CLASS_MSG, data: { action: 'release' } },
      { type: Kinds.SET_ANSWER_MSG, data: { action: 'end' } },
    ],
    heard: [{ action: 'end' }],
  },
  {
    what: 'the last state of the carousel',
    kind: Kinds.CAROUSEL_MSG,
    said: [carousel(false), carousel(true)],
    heard: [carousel(true)],
  },
  {
    what: 'nobody is muted after all may write again',
    said: [
      { type: Kinds.FORBIDDEN_WORD_MSG, data: { userId: 'lu_1', stateType: 'is_forbid_words', flag: 1 } },
      { type: Kinds.FORBIDDEN_WORD_ALL_MSG, data: ALL_MAY_WRITE },
    ],
    heard: [ALL_MAY_WRITE],
  },
])('what only the gateway took goes to the group once that is joined again: $what', async (row) => {
  vi.useFakeTimers();
  const { kind: type = Kinds.AUTH_MIC_MSG } = row;
  const reached: unknown[] = [];
  // Takes 300 ms before it notes the message, so `reached` shows the order in which sends were
  // completed, not the order in which they began.
  const take = async ({ payload }: any) => {
    await new Promise((done) => setTimeout(done, 300));
    reached.push(payload.text ?? JSON.parse(payload.data));
    return TAKEN;
  };
  // The first resend is refused and later ones are taken, so a message that goes this way reaches
  // the group only if it is kept and offered again.
  group.resendMsg.mockResolvedValueOnce(undefined).mockImplementation(take);
  group.sendGroupMsg.mockImplementation(take);
  messages.on('half-heard', () => reached.push('half-heard'));
  // Only the gateway is joined at this point, and it accepts everything; IM has the messages still
  // to come.
  gateway.emit('quorvoIm-enter-room', true);
  gateway.sendMsg.mockResolvedValue(true);
  // The order of these branches matters: `from` is tested before `data`, so whatever names a
  // sender is received and not sent. Such an entry is passed on whole, with `from` and `kind`
  // among its data.
  for (const content of row.said) {
    if (typeof content === 'string') messages.sentTextMsg(content);
    else if ('from' in content)
      group.receive('kind' in content ? content.kind : type, content, content.from!);
    else if ('data' in content) messages.sentCustomMsg(content as ClassMessage);
    else messages.sentCustomMsg({ type, data: content } as ClassMessage);
    // Sets the entries 900 ms apart on the fake clock, so that each has its own time and its
    // sending can settle before the next.
    await vi.advanceTimersByTimeAsync(900);
  }
  // IM joins late. One second later a fresh text is sent, and the expected list ends with it: a
  // new message must not overtake those that were waiting. The 50 seconds leave time for the
  // refused resend to be repeated.
  group.emit('txIm-enter-room', true);
  await vi.advanceTimersByTimeAsync(1000);
  messages.sentTextMsg('new');
  await vi.advanceTimersByTimeAsync(50_000);
  // Real timers return before the expectation, so a failing row doesn't hand its fake clock to the
  // next test.
  vi.useRealTimers();
  expect(reached).toEqual([...row.heard, 'new']);
});

// `im` and `gate` list a channel's answers by attempt, and `undefined` for the whole list means
// that the channel isn't joined. In "taken at the second try" both refuse at first, then IM takes
// the message while the gateway refuses again: one acceptance is enough for `sent`.
test.each([
  { name: 'no channel', im: undefined, gate: undefined, ends: 'failed' },
  { name: 'IM alone', im: [TAKEN], gate: undefined, ends: 'sent' },
  { name: 'IM refuses, the gateway takes it', im: [undefined, undefined], gate: [true], ends: 'sent' },
  { name: 'taken at the second try', im: [undefined, TAKEN], gate: [false, false], ends: 'sent' },
  { name: 'refused twice by both', im: [undefined, undefined], gate: [false, false], ends: 'failed' },
  { name: 'a channel breaks', im: [TAKEN], gate: [new Error('closed')], ends: 'sent' },
])('$name: $ends', async ({ im, gate, ends }) => {
  // A list counts as joined even if it holds nothing but refusals, because `Boolean([undefined,
  // undefined])` is true.
  group.emit('txIm-enter-room', Boolean(im));
  gateway.emit('quorvoIm-enter-room', Boolean(gate));
  // The first attempt at IM goes through `sendGroupMsg`, the second through `resendMsg`, hence one
  // answer for each. The gateway uses `sendMsg` both times, so its answers are queued on one mock.
  group.sendGroupMsg.mockResolvedValueOnce(im?.[0]);
  group.resendMsg.mockResolvedValueOnce(im?.[1]);
  for (const answer of gate ?? []) {
    if (answer instanceof Error) gateway.sendMsg.mockRejectedValueOnce(answer);
    else gateway.sendMsg.mockResolvedValueOnce(answer);
  }
  await expect(outcome()).resolves.toBe(ends);
});

// A raised hand is created with `needResend` false, so two refusals at the first attempt already
// end it as failed.
test('a raised hand is sent once, and what is meant for one member stays off the gateway', async () => {
  group.emit('txIm-enter-room', true);
  gateway.emit('quorvoIm-enter-room', true);
  group.sendGroupMsg.mockResolvedValue(undefined);
  gateway.sendMsg.mockResolvedValue(false);
  await expect(outcome(Kinds.RAISE_HAND_MSG)).resolves.toBe('failed');
  expect(group.resendMsg).not.toHaveBeenCalled();
  // Clears the recorded calls but keeps the refusing answer, so the last expectation sees only the
  // message to `lu_1`.
  gateway.sendMsg.mockClear();
  group.sendGroupMsg.mockResolvedValue(TAKEN);
  await outcome(Kinds.FORBIDDEN_WORD_MSG, 'lu_1');
  expect(gateway.sendMsg).not.toHaveBeenCalled();
});

test('without IM the gateway carries what is meant for the room, and nothing else', async () => {
  // Replaces the method on this one fake. The next test gets a new group, so nothing has to be
  // restored.
  group.createCustomMsg = () => {
    throw new Error('Not logged in');
  };
  await expect(outcome()).resolves.toBe('failed');
  gateway.emit('quorvoIm-enter-room', true);
  gateway.sendMsg.mockResolvedValue(true);
  await expect(outcome()).resolves.toBe('sent');
  // A message made without IM still needs the shape the receivers rely on: the own user as sender,
  // the room as addressee, a real id equal to the third part of the id, and the data as JSON text.
  const { id, realId, userId, toId, payload } = gateway.sendMsg.mock.calls[0]![0];
  expect([userId, toId, id.split('-')[2], JSON.parse(payload.data).userId]).toEqual([
    'lt_1',
    ROOM,
    realId,
    'lu_1',
  ]);
  // The gateway is joined and willing, yet the message fails: it is meant for one member, and the
  // gateway would tell everybody.
  await expect(outcome(Kinds.FORBIDDEN_WORD_MSG, 'lu_1')).resolves.toBe('failed');
});

test('the copy that comes on the other channel is dropped', () => {
  const heard = vi.fn();
  messages.on(`getCustomMsg-${Kinds.HIDE_VIDEO_AREA_MSG}`, heard);
  const { ID } = group.receive(Kinds.HIDE_VIDEO_AREA_MSG, { state: true }, 'la_1');
  // 300 other messages pass between the original and its copy, so ids must be remembered for at
  // least that long.
  for (let index = 0; index < 300; index += 1) group.receive(Kinds.RAISE_HAND_MSG, {}, 'lu_1');
  const copy = { realId: ID.split('-')[2], userId: 'la_1', toId: ROOM, type: Kinds.HIDE_VIDEO_AREA_MSG };
  gateway.emit('quorvoIm-get-msg', { ...copy, payload: { data: '{"state":true}' } });
  // The outer array has one entry, so a second call of the listener would fail the test as well.
  expect(heard.mock.calls).toMatchObject([[{ userId: 'la_1', data: { state: true } }]]);
});

/**
 * Delivers a microphone order through the gateway with a chosen time in the middle part of its id,
 * which is where the service can tell how old it is.
 */
function say(from: string, madeAt: number, data: object): void {
  const id = `${from}-${madeAt}-${++number}`;
  const payload = { data: JSON.stringify(data) };
  const record = { id, realId: `${number}`, userId: from, toId: ROOM, type: Kinds.AUTH_MIC_MSG, payload };
  gateway.emit('quorvoIm-get-msg', record);
}

test('an order that comes late on one channel does not undo a newer one of its sender', () => {
  const heard: unknown[] = [];
  messages.on(`getCustomMsg-${Kinds.AUTH_MIC_MSG}`, ({ data }) => heard.push(data));
  // The second order is about three seconds older than the first, from the same sender about the
  // same member, and is dropped. The third is as old but concerns `lu_2`, so it passes. The fourth
  // gives 1,773,046,922 whole seconds against 922.751 at the end of the first; that fraction must
  // not make it look older. The fifth is older but from another sender, so it passes too.
  const [seconds, earlier] = [1_773_046_922, 1_773_046_919];
  say('la_1', seconds * 1000 + 751, toOne('lu_1', 1));
  say('la_1', earlier * 1000 + 809, toOne('lu_1', 0));
  say('la_1', earlier * 1000 + 809, toOne('lu_2', 0));
  // Some ids tell seconds; and no two clocks agree.
  say('la_1', seconds, toOne('lu_1', 0));
  say('lt_2', earlier, toOne('lu_1', 1));
  expect(heard).toEqual([toOne('lu_1', 1), toOne('lu_2', 0), toOne('lu_1', 0), toOne('lu_1', 1)]);
});

test('when the older one of two orders about this user comes last, the members’ list is to decide', () => {
  const contested = vi.fn();
  messages.on('contested', contested);
  const seconds = 1_773_046_922;
  for (const [userId, times] of [
    ['lu_1', 0],
    ['lt_1', 1],
  ] as const) {
    // The newer order arrives first and the one made five seconds earlier follows. For `lu_1` this
    // raises nothing; for `lt_1`, the user himself, it is reported once.
    say('la_1', seconds, toOne(userId, 0));
    say('lt_2', seconds - 5, toOne(userId, 1));
    expect(contested).toHaveBeenCalledTimes(times);
  }
  // Orders to all include this user, so the same reversal is contested again, now with `true` as
  // the second argument.
  say('la_1', seconds, { all: false, flag: 1 });
  say('lt_2', seconds - 5, { all: true, flag: 0 });
  expect(contested.mock.calls.map(([, isForAll]) => isForAll)).toEqual([false, true]);
});

test('orders about several members go out side by side, those about one member in turn', async () => {
  vi.useFakeTimers();
  group.emit('txIm-enter-room', true);
  group.sendGroupMsg.mockImplementation(() => wait(100).then(() => TAKEN));
  const said: string[] = [];
  // Stands in for the course service: it notes the moment an order is let through and then sends
  // it by the service under test.
  const sendLessonParamsByIm = async (message: ClassMessage<typeof Kinds.UPTO_PLATFORM_MSG>) => {
    said.push(`${message.data.userInfo.user_id} ${message.data.flag}`);
    return Boolean(messages.sentCustomMsg(message));
  };
  const services = { quorvoMsg: messages, courseManage: { sendLessonParamsByIm } } as never;
  for (const [userId, flag] of [
    ['lu_1', 1],
    ['lu_2', 1],
    ['lu_1', 0],
  ] as const) {
    const data = { userInfo: member(userId), stateType: 'on_platform', flag } as const;
    // Not awaited, so that all three orders are handed over at once and `tellRoom` alone decides
    // which of them waits.
    void tellRoom(services, { type: Kinds.UPTO_PLATFORM_MSG, data });
  }
  // A send takes 100 ms, so after 50 ms none has been answered. Both first orders are out, while
  // the second one about `lu_1` is still held back.
  await vi.advanceTimersByTimeAsync(50);
  expect(said).toEqual(['lu_1 1', 'lu_2 1']);
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  expect(said).toEqual(['lu_1 1', 'lu_2 1', 'lu_1 0']);
});

test('after two contrary orders to all the members don’t ask for the list at the same moment', async () => {
  vi.useFakeTimers();
  const askedAt: number[] = [];
  const load = async () => void askedAt.push(Date.now());
  // Ten separate instances play ten clients that hear the same contrary orders at the same moment.
  for (const lookUps of Array.from({ length: 10 }, () => new MemberLookUps(load))) lookUps.inClass();
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  // Every client asks exactly once within ten seconds. At least six different moments are required
  // rather than ten, so a few may coincide.
  expect([askedAt.length, new Set(askedAt).size > 5]).toEqual([10, true]);
});

const own = (user_id: string, flag = 1) => ({ userInfo: { user_id }, flag });
const share = (action: string, puppetId: string) => ({ action, content: { puppetId } });
// The rows follow the rules for students: `lu_2` is on the podium and may draw, `lu_1` is not on
// it. So `lu_1` may shut his own microphone (flag 1) but not open it (flag 0), and `lu_2` may open
// his unless all are muted. The mere presence of `all` spoils a message about oneself, even when
// it is false.
test.each([
  { from: 'lu_1', kind: Kinds.LESSON_STATE_MSG, data: { lessonState: 2 }, isHeard: false },
  { from: 'la_1', kind: Kinds.LESSON_STATE_MSG, data: { lessonState: 2 }, isHeard: true },
  { from: 'lu_1', kind: Kinds.AUTH_MIC_MSG, data: own('lu_1'), isHeard: true },
  { from: 'lu_1', kind: Kinds.AUTH_MIC_MSG, data: own('lu_2'), isHeard: false },
  { from: 'lu_1', kind: Kinds.AUTH_MIC_MSG, data: { ...own('lu_1'), all: false }, isHeard: false },
  { from: 'lu_2', kind: Kinds.RANDOM_SELECT_MSG, data: { action: 'start' }, isHeard: true },
  { from: 'lu_2', kind: Kinds.RANDOM_SELECT_MSG, data: { action: 'close' }, isHeard: false },
  { from: 'lu_1', kind: Kinds.RANDOM_SELECT_MSG, data: { action: 'start' }, isHeard: false },
  { from: 'lu_1', kind: Kinds.AUTH_MIC_MSG, data: own('lu_1', 0), isHeard: false },
  { from: 'lu_2', kind: Kinds.AUTH_MIC_MSG, data: own('lu_2', 0), isHeard: true },
  { from: 'lu_2', kind: Kinds.AUTH_MIC_MSG, data: own('lu_2', 0), isAllMuted: true, isHeard: false },
  { from: 'lu_1', kind: Kinds.SCREEN_SHARE_MSG, data: share('response', 'lu_1'), isHeard: true },
  { from: 'lu_1', kind: Kinds.SCREEN_SHARE_MSG, data: share('response', 'lu_2'), isHeard: false },
  { from: 'lu_1', kind: Kinds.SCREEN_SHARE_MSG, data: share('quit', 'lu_1'), isHeard: false },
  { from: 'lu_1', kind: Kinds.PUT_ANSWER_MSG, data: { answerInfo: { userId: 'lu_2' } }, isHeard: false },
  { from: 'nobody', kind: Kinds.LESSON_STATE_MSG, data: { lessonState: 2 }, isHeard: false },
])('$from sends kind $kind $data: $isHeard', async ({ from, kind, data, isHeard, isAllMuted = false }) => {
  isMuted = isAllMuted;
  const heard = vi.fn();
  messages.on('getCustomMsg', heard);
  group.receive(kind, data, from);
  // A refused right can first lead to a look-up, which ends in a later turn. Without this pause, a
  // message wrongly let through after it would go unnoticed.
  await new Promise((done) => setTimeout(done));
  expect(heard).toHaveBeenCalledTimes(isHeard ? 1 : 0);
});

// The sender's id and name are written over whatever the data say, and filled in where they say
// nothing. No waiting is needed, since a listed member with a matching record is judged at once.
test.each([{ userId: 'lu_2', userName: 'Li' }, {}])('a hand raised with %j is its sender’s', (data) => {
  const heard = vi.fn();
  messages.on(`getCustomMsg-${Kinds.RAISE_HAND_MSG}`, heard);
  group.receive(Kinds.RAISE_HAND_MSG, data, 'lu_1');
  expect(heard.mock.calls).toMatchObject([[{ data: { userId: 'lu_1', userName: 'lu_1' } }]]);
});

test('a stranger is looked up; later messages wait; rights that he claims are those of the list', async () => {
  const heard: object[] = [];
  messages.on('getCustomMsg', ({ type, data }) => heard.push({ type, data }));
  // He claims to be a teacher on the podium under another name. The list that the look-up brings
  // has him as a student named `lu_9`, and that record is what listeners get.
  const claimed = { ...member('lu_9'), role: 0, on_platform: 1, user_name: 'Nine' };
  group.receive(Kinds.STUDENT_INFO, { userInfo: claimed }, 'lu_9');
  // The assistant's message could be judged at once, but it must not overtake the stranger's, so
  // nothing has been heard yet.
  group.receive(Kinds.HIDE_VIDEO_AREA_MSG, { state: true }, 'la_1');
  expect(heard).toEqual([]);
  await vi.waitFor(() => expect(heard).toHaveLength(2));
  expect(heard[0]).toMatchObject({
    type: Kinds.STUDENT_INFO,
    data: { userInfo: { user_name: 'lu_9', role: 1, is_forbid_board: 1 } },
  });
  expect(heard[0]).not.toHaveProperty('data.userInfo.on_platform');

  // One who claims more and more keeps nobody waiting.
  group.receive(Kinds.STUDENT_INFO, { userInfo: claimed }, 'lu_9');
  // Heard without any waiting: his claims contradict the list again, but no second look-up is
  // granted so soon, and the message is judged by the list at hand.
  expect(heard).toHaveLength(3);
  expect(loadMembers).toHaveBeenCalledTimes(1);
});

test('who was called onto the podium while he was away is looked up when he is back, by no older list', async () => {
  vi.useFakeTimers();
  // Each list takes seven seconds, so even one after the other both fit into the 15 seconds below.
  // The second member returns while the first list is under way, and two calls show that he isn't
  // judged by that one.
  loadMembers.mockImplementation(() => new Promise((done) => setTimeout(done, 7000)));
  for (const id of ['lu_7', 'lu_8']) {
    const absent = member(id, { is_online: 0, on_platform: 1 });
    // Put into the store as offline but on the podium, the state in which a `STUDENT_INFO` message
    // counts as a return and is looked up even if nothing else differs.
    useUsersModule().commit('addUser', absent);
    group.receive(Kinds.STUDENT_INFO, { userInfo: { ...absent, is_online: 1 } }, id);
  }
  await vi.advanceTimersByTimeAsync(15_000);
  vi.useRealTimers();
  expect(loadMembers).toHaveBeenCalledTimes(2);
});

// With the podium confirmed, both microphone messages pass after one look-up, because the second
// already agrees with the list. Without it both are refused, and a later list makes up for the
// second. A silent server must not hold up the assistant's message for more than five seconds.
test.each([
  { server: 'has him on the podium', isOn: 1, answers: true, heard: ['lu_1', 'lu_1', 'la_1'], asked: 1 },
  { server: 'has him off it, too', isOn: 0, answers: true, heard: ['la_1'], asked: 2 },
  { server: 'is silent', isOn: 1, answers: false, heard: ['la_1'], asked: 1 },
] as const)('a microphone that the list keeps shut is looked up: the server $server', async (row) => {
  vi.useFakeTimers();
  loadMembers.mockImplementation(async () => {
    // Never settles, as a server that doesn't answer.
    if (!row.answers) await new Promise(() => {});
    const change = { stateType: 'on_platform', flag: row.isOn } as const;
    useOperateAuthModule().syncStateNewAction({ userId: 'lu_1', ...change });
  });
  const heard: string[] = [];
  messages.on('getCustomMsg', ({ userId }) => heard.push(userId));
  group.receive(Kinds.AUTH_MIC_MSG, own('lu_1', 0), 'lu_1');
  group.receive(Kinds.AUTH_MIC_MSG, own('lu_1', 0), 'lu_1');
  group.receive(Kinds.HIDE_VIDEO_AREA_MSG, { state: true }, 'la_1');
  await vi.advanceTimersByTimeAsync(5000);
  expect(heard).toEqual(row.heard);
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  // Look-ups that the pause has held back are made up for by a later list.
  expect(loadMembers).toHaveBeenCalledTimes(row.asked);
});

test('texts bear the name in the list, come from members who may write, and from each under his own ids', async () => {
  useOperateAuthModule().addNewUser(member('lu_3', { is_forbid_words: 1 }));
  const heard: string[] = [];
  messages.on('getTextMsg', ({ nick, content }) => heard.push(`${nick}: ${content}`));
  const say = (from: string, text: string, id: string) => {
    // The message bears the nick `lt_1`, which the check must replace by the sender's name in the
    // list.
    const message = { ...group.message({ text }, ROOM, from), ID: `1-2-${id}`, nick: 'lt_1' };
    group.emit('txIm-get-textMsg', message);
  };
  say('lu_3', 'muted', 'a');
  say('lu_1', 'first', 'b');
  // Same id as the text before but another sender, so it isn't a copy and must be heard.
  say('la_1', 'second', 'b');
  await vi.waitFor(() => expect(heard).toEqual(['lu_1: first', 'la_1: second']));
});

const [ownBoard, otherBoard] = [newInstance('lu_2'), newInstance('lt_1')];
/**
 * The element's id starts with the board instance that made it. The first two rows differ in this
 * prefix alone, so it decides between the student's own line and the teacher's.
 */
const hides = (instance: string) => ({ action: 7, els: [`${instance}.1`] });
test.each([
  { what: 'his own line', action: hides(ownBoard), right: {}, isDrawn: true },
  { what: "the teacher's line", action: hides(otherBoard), right: {}, isDrawn: false },
  {
    what: 'his own line without the right',
    action: hides(ownBoard),
    right: { is_forbid_board: 1 },
    isDrawn: false,
  },
  { what: 'a page', action: { action: 102, fid: 'f', id: '1#f' }, right: {}, isDrawn: false },
  { what: 'nothing that can be read', action: { action: 7 }, right: {}, isDrawn: false },
] as const)('a student changes $what on the board: $isDrawn', ({ action, right, isDrawn }) => {
  // Operator and sequence name the student in every row, even when the element is the teacher's:
  // neither is enough to give him a right to it. The value has no `clock`, which `mayDraw` fills
  // in with 0 before it checks the record.
  const value = { operator: 'lu_2', boardId: '#DEFAULT', actions: [action] };
  expect(mayDraw({ seq: [ownBoard, 1], value } as object, member('lu_2', right))).toBe(isDrawn);
});
