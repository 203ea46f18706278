import { BUBBLE_KINDS, LIVE_SYNC, type LiveSyncMessages } from '@common/live-messages';
import { decodeTextRecord } from '@common/text-record';
import { numbersOf } from '@common/wire-numbers';
import { createBoardMessage, hearBoardMessage } from '@foundation/board';
import type { Cloud } from '@foundation/cloud';
import { SocketImConnector, StaticSocketImConnector, type ConnectorData } from '@foundation/gateway';
import { failureText, insist } from '@foundation/http';
import { publicClassReport } from '@foundation/reports';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { ReceivedIds } from '@foundation/utilities/received-ids';
import { GroupTip, type ImMessage } from '@platform/im/contract';
import { ADMINISTRATOR } from '@platform/im/wire';
import { publicClassIpc } from '../../bridge';
import { isOwn, ownUserId, useForbidListModule, useRoomModule } from '../../store';
import { textIn } from '../../received';
import { discussionCommands } from '../api';
import type { ImEvents, ImService } from '../contract';
import type { RoomOptions } from '../room-options';
import { FloodGate } from './flood';
import { LiveGroups } from './groups';
import {
  BlockedText,
  messageId,
  toHistory,
  toRecord,
  type ChatMessage,
  type ReceivedChat,
  type SystemRecord,
} from './records';
import { hasTaught, isTeacher, mayOrder, mayTell } from './rights';
import { LIBRARY_ACTIONS, SYSTEM_EVENTS } from './system-events';

const BLOCKED = 1;
/** `user_type` of the teaching side; a viewer's client may claim it, too. */
const TEACHER = 1;
/** The check explains itself in words for the user. */
const EXPLAINED = 110;
const ACCEPTED = 200;
/** As long a message waits for its group: what came minutes later would be out of place. */
const LONGEST_WAIT_MS = 5000;
/** A viewer who claims to teach has the list of teachers loaded no more often. */
const LOOK_PAUSE_MS = 3000;

type SyncKind = keyof LiveSyncMessages;

const readOrder = numbersOf<
  Record<'operation_type' | 'source_type' | 'connect_type' | 'connect_mode' | 'prev_connect_mode', number>
>('operation_type', 'source_type', 'connect_type', 'connect_mode', 'prev_connect_mode');
const readChat = numbersOf<ReceivedChat>('content_type', 'user_type');

/** `quorvoTim`: orders between teachers, and the chat with the viewers over two channels. */
export class LiveImService extends TinyEventEmitter<ImEvents> implements ImService {
  private readonly groups: LiveGroups;
  private options: RoomOptions | undefined;
  private gateway: SocketImConnector | undefined;
  private presence: StaticSocketImConnector | undefined;
  private readonly received = new ReceivedIds();
  private readonly flood = new FloodGate<ReceivedChat>((records) => this.show(records));
  private waiting: (() => void)[] = [];
  private readonly underWay = new Set<Promise<unknown>>();
  /** Look-ups that are under way, by the ids of members who claim to teach. */
  private readonly looks = new Map<string, Promise<unknown>>();

  constructor(
    cloud: Pick<Cloud, 'createImClient'>,
    private readonly loadTeachers: () => Promise<unknown>,
    private readonly renewSign: () => Promise<string>,
  ) {
    super();
    this.groups = new LiveGroups(cloud);
    // Viewers have read what somebody said before he was muted, and it may have to be taken back.
    this.on('forbid_user_info', () => this.flood.releaseAll());
    this.groups.on('lost', () => this.emit('tim_sdk_not_ready'));
    this.groups.on('replaced', () => this.emit('tim_sdk_kicked_out'));
    this.groups.on('messages', (messages) => messages.forEach((message) => this.take(message)));
    this.groups.on('joined', () => {
      // Waiting messages go out before those that the listeners send.
      const queued = this.waiting;
      this.waiting = [];
      for (const send of queued) send();
      this.emit('txIm-enter-room');
    });
  }

  get status() {
    return this.groups.state;
  }

  async initTim(options: RoomOptions): Promise<void> {
    this.options = options;
    this.openGateway(options);
    await this.groups.enter(options);
  }

  private openGateway({ sdkInfo, ...options }: RoomOptions): void {
    const data: ConnectorData = {
      user_id: options.userId,
      room_id: options.groupId,
      app_id: options.appId,
      alive_id: options.aliveId,
      wx_nickname: options.wxNickname,
      wx_avatar: options.wxAvatar,
      user_type: options.userType,
      is_public: options.isPublic,
      sign: sdkInfo.userSig,
      renewSign: this.renewSign,
    };
    this.gateway = new SocketImConnector(data);
    this.gateway.onChat<ReceivedChat>(({ msg }) => this.takeCopy(msg));
    this.presence = new StaticSocketImConnector(data);
    publicClassReport({ content: 'quorvoTim_init_success', params: options });
  }

  reLogin(userSig: string): Promise<void> {
    return this.groups.login(userSig);
  }

  quitGroup(): void {
    this.groups.quit();
  }

  async logout(): Promise<void> {
    this.presence?.closeIM();
    this.gateway?.quorvoPomelo.disconnect();
    await this.groups.logout();
  }

  /* Sending */

  private get room(): RoomOptions {
    if (!this.options || !this.groups.client) throw new Error('The messages of the live are not ready');
    return this.options;
  }

  private group(to: string, priority: 'MSG_PRIORITY_HIGH' | 'MSG_PRIORITY_NORMAL') {
    return { to, conversationType: 'CONV_GROUP', priority } as const;
  }

  sendStatusSyncMsg<Kind extends SyncKind>(
    kind: Kind,
    data: Partial<LiveSyncMessages[Kind]> = {},
    target?: string,
  ): Promise<void> {
    const { user_id, wx_nickname, wx_avatar } = useRoomModule().roomInfo;
    const message = {
      targetTeacherId: target ?? null,
      ...data,
      teacherId: user_id,
      teacherName: wx_nickname,
      teacherImg: wx_avatar,
    };
    const send = () =>
      this.groups.send(
        this.groups.client!.createCustomMessage({
          ...this.group(this.room.roomId, 'MSG_PRIORITY_HIGH'),
          payload: { data: JSON.stringify(message), description: kind, extension: LIVE_SYNC },
        }),
      );
    if (this.status === 'joined') return send();
    return new Promise((resolve, reject) => {
      const goOn = () => {
        clearTimeout(timer);
        send().then(resolve, reject);
      };
      const timer = setTimeout(() => {
        this.waiting = this.waiting.filter((one) => one !== goOn);
        reject(new Error(`No group for "${kind}"`));
      }, LONGEST_WAIT_MS);
      this.waiting.push(goOn);
    });
  }

  async sendBoardInfo(record: unknown): Promise<void> {
    await this.groups.send(createBoardMessage(this.groups.client!, this.room.roomId, record));
  }

  async sendSysIm(record: SystemRecord): Promise<void> {
    const sent = { ...record, msg_tag: messageId() };
    await this.sendText(sent, 'MSG_PRIORITY_HIGH');
    this.takeRecord(sent, ownUserId());
  }

  untilSent<Result>(sending: Promise<Result>): Promise<Result> {
    const end = () => void this.underWay.delete(sending);
    this.underWay.add(sending);
    sending.then(end, end);
    return sending;
  }

  async allSent(): Promise<void> {
    while (this.underWay.size > 0) await Promise.allSettled(this.underWay);
  }

  sendNormalIm(message: ChatMessage, isChecked = false): Promise<void> {
    return this.untilSent(this.sendChat(message, isChecked));
  }

  /** Ends with the checks of all texts so far. */
  private checks: Promise<unknown> = Promise.resolve();

  private async sendChat(message: ChatMessage, isChecked: boolean): Promise<void> {
    if (isChecked) {
      // Texts go out in the order in which they were written, however long each check takes.
      const { checks } = this;
      const check = this.checkWords(message);
      this.checks = Promise.allSettled([checks, check]);
      await checks;
      await check;
    }
    const record = toRecord(message, this.room);
    const tellGroup = () => this.sendText(record, 'MSG_PRIORITY_NORMAL');
    const inGroup = tellGroup();
    try {
      await Promise.any([this.sendOverGateway(record), inGroup]);
    } catch (error) {
      const errors = error instanceof AggregateError ? error.errors : [error];
      publicClassReport({ content: 'send_msg_error', error: errors[0] });
      throw errors.at(-1);
    }
    publicClassReport({ content: 'send_msg', params: { msgContent: record } });
    this.takeRecord(record, ownUserId());
    // Viewers may hear the group alone.
    this.untilSent(inGroup.catch(() => insist(tellGroup))).catch(() => {});
    const history = toHistory(record, this.room);
    if (!history) return;
    // Members who enter later read the history.
    this.untilSent(insist(() => discussionCommands.saveMsg(history))).catch((error) =>
      publicClassReport({ content: 'save_msg_error', error }),
    );
  }

  /** A check that can't be had lets the text pass. */
  private async checkWords(message: ChatMessage): Promise<void> {
    const answer = await discussionCommands
      .sensitiveCheck(String(message.content), this.room.userType)
      .catch(() => undefined);
    if (answer?.code !== BLOCKED) return;
    const isExplained = Number(answer.bizCode) === EXPLAINED;
    const words = (!isExplained && answer.data?.sensitive_word) || [];
    if (isExplained) {
      this.emit('textBlocked', answer.msg);
    } else {
      if (words.length > 0) {
        const record = toRecord({ ...message, is_show: 0 }, this.room);
        this.emit('get_fake_msg', { ...record, sensitive_word: words.join('、') });
      }
      this.emit('hitSensitiveWord', { words });
    }
    throw new BlockedText(failureText(answer), words.length > 0);
  }

  sendFakeMsg(message: ChatMessage): void {
    this.emit('get_fake_msg', toRecord(message, this.room));
  }

  private sendText(record: object, priority: 'MSG_PRIORITY_HIGH' | 'MSG_PRIORITY_NORMAL'): Promise<void> {
    const payload = { text: JSON.stringify(record) };
    const message = this.groups.client!.createTextMessage({
      ...this.group(this.room.groupId, priority),
      payload,
    });
    return this.groups.send(message);
  }

  private async sendOverGateway(record: object): Promise<void> {
    if (!this.gateway) throw new Error('The message gateway is not connected');
    const answer = await this.gateway.send(record);
    if ((answer?.code ?? ACCEPTED) !== ACCEPTED) throw new Error('The message gateway refused the message');
  }

  /* Receiving */

  /** One bad message must not take the next ones from the room. */
  private take(message: ImMessage): void {
    try {
      if (message.to === this.options?.roomId) this.takeFromTeachers(message);
      else if (message.to === this.options?.groupId) this.takeFromViewers(message);
    } catch (error) {
      publicClassIpc.consoleLog(error, 'warn');
    }
  }

  /** Loads anew who teaches here, as somebody may have just entered, and then judges his message again. */
  private lookUp(userId: string, judge: () => void): void {
    let look = this.looks.get(userId);
    if (!look) {
      // A refused list says nothing about him.
      look = insist(this.loadTeachers)
        .catch(() => {})
        .finally(() => setTimeout(() => this.looks.delete(userId), LOOK_PAUSE_MS));
      this.looks.set(userId, look);
    }
    look.then(judge).catch(publicClassIpc.logFailure);
  }

  private takeFromTeachers(message: ImMessage): void {
    hearBoardMessage(message, (record) => this.emit('boardSyncDataReceived', record)).catch(
      publicClassIpc.logFailure,
    );
    if (message.type !== 'TIMCustomElem') return;
    const { extension, description, data } = message.payload;
    if (extension === LIVE_SYNC) this.takeOrder(description, data, message);
  }

  private takeFromViewers(message: ImMessage): void {
    if (message.type === 'TIMGroupTipElem') {
      const { operationType, userIDList } = message.payload;
      if (operationType === GroupTip.joined) userIDList.forEach(() => this.emit('add_people_count'));
    } else if (message.type === 'TIMGroupSystemNoticeElem') {
      this.takeNotice(message.payload.userDefinedField);
    } else if (message.type === 'TIMTextElem') {
      const record = decodeTextRecord(message.payload.text);
      if (record) this.takeRecord(record, message.from);
    } else if (message.type === 'TIMCustomElem') {
      const { extension, description, data } = message.payload;
      if (extension === LIVE_SYNC) this.takeOrder(description, data, message);
      else if (!isTeacher(message.from)) return;
      else if (extension === 'send-alarm-im') this.emit('show_violation_tips', JSON.parse(data));
      else if (extension === 'sync-admin') this.emit('change_quorvo_circle', message.payload);
    }
  }

  /** 3: the live was ended by hand; 4 concerns nobody here. */
  private takeNotice(content: string): void {
    const code = Number.parseInt(content, 10);
    if (code === 3) this.emit('liveStopped', content);
    else if (code !== 4) this.emit('onCustomGroupNotify', content);
  }

  private takeOrder(kind: string, text: string, { from, nick, avatar }: ImMessage): void {
    const data: Record<string, unknown> = readOrder(JSON.parse(text));
    const obey = () => {
      if (!mayOrder(kind, from, data)) return false;
      // Whatever a teacher's client says: who has really sent it counts.
      const sender = {
        teacherId: from,
        teacherName: nick || textIn(data, 'teacherName'),
        teacherImg: avatar || textIn(data, 'teacherImg'),
      };
      const message = from === ADMINISTRATOR ? data : { ...data, ...sender };
      (this.emit as (name: string, value: object) => void).call(this, kind, message);
      return true;
    };
    if (!obey() && !isTeacher(from)) this.lookUp(from, obey);
  }

  /** From the gateway come chat records alone, under a teacher's name only where it proves its senders. */
  private takeCopy(copy: ReceivedChat): void {
    if (!copy || typeof copy !== 'object' || !('content_type' in copy)) return;
    const record = readChat(copy);
    const author = String(record.user_id);
    const isTeachers = hasTaught(author) || record.user_type === TEACHER;
    if (isTeachers && !this.gateway?.provesSenders) return;
    this.takeChat(record, author);
  }

  private takeRecord(record: object, from: string): void {
    if ('content_type' in record) this.takeChat(readChat(record as ReceivedChat), from);
    else if ('system_type' in record) this.takeSystemRecord(record as SystemRecord, from);
  }

  private takeChat(given: ReceivedChat, from: string, isListNew = false): void {
    if (given.user_type === TEACHER && !isListNew && !hasTaught(from)) {
      // Perhaps one who has just entered: what viewers may not send would be lost.
      this.lookUp(from, () => this.takeChat(given, from, true));
      return;
    }
    if (given.msg_tag && !this.received.isNew(given.msg_tag)) return;
    // The platform passes on what somebody has written or begun on a page of the shop.
    const author = from === ADMINISTRATOR ? String(given.user_id) : from;
    const record = { ...given, user_id: author, user_type: hasTaught(from) ? given.user_type : 0 };
    if (useForbidListModule().getIfForbid(author)) return;
    if (isOwn(author)) this.show([record]);
    else this.flood.add(record);
  }

  private show(records: ReceivedChat[]): void {
    const isBubble = ({ content_type }: ReceivedChat) => BUBBLE_KINDS.includes(content_type);
    for (const record of records.filter(isBubble)) this.emit('bubble_event', record);
    const rows = records.filter((record) => !isBubble(record));
    if (rows.length > 0) this.emit('get_content_msg', rows);
  }

  private takeSystemRecord(record: SystemRecord, from: string, isListNew = false): void {
    const { system_action: action, msg_tag } = record as { system_action: string; msg_tag?: string };
    if (!mayTell(action, from, record)) {
      if (!isListNew && !isTeacher(from)) this.lookUp(from, () => this.takeSystemRecord(record, from, true));
      return;
    }
    if (msg_tag && !this.received.isNew(msg_tag)) return;
    if (LIBRARY_ACTIONS.has(action)) {
      this.emit('libraryChanged', record as never);
      return;
    }
    if (Object.hasOwn(SYSTEM_EVENTS, action)) {
      const [event, value] = SYSTEM_EVENTS[action as keyof typeof SYSTEM_EVENTS](record as never);
      (this.emit as (name: string, value?: unknown) => void).call(this, event, value);
    }
  }
}
