/*
 * Sends a teacher's orders, board records and chat texts, and hands what arrives to an inbox that
 * turns it into events. `initTim` stores the room options, opens the socket gateway and then
 * enters the groups. Orders go to the group `roomId`, chat and system texts to the group
 * `groupId`. Orders given before the groups are joined wait in a queue, which the `joined` event
 * empties. A chat text goes out over gateway and group at once, and one success is enough to show
 * it locally and save it.
 */
import { LIVE_SYNC, type LiveSyncMessages } from '@common/live-messages';
import { createBoardMessage } from '@foundation/board';
import type { Cloud } from '@foundation/cloud';
import type { LoginSign } from '@foundation/cloud/group-entry';
import { SocketImConnector, StaticSocketImConnector, type ConnectorData } from '@foundation/gateway';
import { insist, leaveTrace } from '@foundation/http';
import { publicClassReport } from '@foundation/reports';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { ownUserId, useRoomModule } from '../../store';
import { discussionCommands } from '../api';
import type { ImEvents, ImService } from '../contract';
import type { RoomOptions } from '../room-options';
import { LiveGroups } from './groups';
import { Inbox } from './inbox';
import {
  BlockedText,
  messageId,
  toHistory,
  toRecord,
  type ChatMessage,
  type ReceivedChat,
  type SystemRecord,
} from './records';

const BLOCKED = 1;
/** The check explains itself in words for the user. */
const EXPLAINED = 110;
const ACCEPTED = 200;
/** As long a message waits for its group: what came minutes later would be out of place. */
const LONGEST_WAIT_MS = 5000;

type SyncKind = keyof LiveSyncMessages;

/** `quorvoTim`: orders between teachers, and the chat with the viewers over two channels. */
export class LiveImService extends TinyEventEmitter<ImEvents> implements ImService {
  private readonly groups: LiveGroups;
  private options: RoomOptions | undefined;
  private gateway: SocketImConnector | undefined;
  private presence: StaticSocketImConnector | undefined;
  private readonly inbox: Inbox;
  private waiting: (() => void)[] = [];
  private readonly underWay = new Set<Promise<unknown>>();

  constructor(
    cloud: Pick<Cloud, 'createImClient'>,
    loadTeachers: () => Promise<unknown>,
    private readonly renewSign: () => Promise<string>,
  ) {
    super();
    this.groups = new LiveGroups(cloud);
    this.inbox = new Inbox(this, loadTeachers);
    this.groups.on('lost', () => this.emit('tim_sdk_not_ready'));
    this.groups.on('replaced', () => this.emit('tim_sdk_kicked_out'));
    this.groups.on('messages', (messages) =>
      messages.forEach((message) => this.inbox.take(message, this.room)),
    );
    this.groups.on('joined', () => {
      // Waiting messages go out before those that the listeners send.
      const queued = this.waiting;
      // The queue is swapped before it is run, so an order queued meanwhile lands in the new array
      // and isn't sent twice.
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

  /**
   * `sdkInfo` is split off so that the report at the end carries the other options without it.
   */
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
    // The first `entered` is the normal start; only a later one means that the gateway was lost
    // and has come back.
    let wasEntered = false;
    this.gateway = new SocketImConnector(data, undefined, (step) => {
      if (step !== 'entered') return;
      // Out of the groups, too: their return has everything looked up.
      if (wasEntered && this.status === 'joined') this.emit('gateway_back');
      wasEntered = true;
    });
    this.gateway.onChat<ReceivedChat>(({ msg }) =>
      this.inbox.takeCopy(msg, Boolean(this.gateway?.provesSenders)),
    );
    this.presence = new StaticSocketImConnector(data);
    publicClassReport({ content: 'quorvoTim_init_success', params: options });
  }

  reLogin(sign: LoginSign): Promise<void> {
    return this.groups.login(sign);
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
    // The order of the fields matters: `data` may replace `targetTeacherId`, but the sender's id,
    // name and picture come after it and win.
    const message = {
      targetTeacherId: target ?? null,
      ...data,
      teacherId: user_id,
      teacherName: wx_nickname,
      teacherImg: wx_avatar,
    };
    // After the login of a newer client not even a message can be made.
    const send = async () =>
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
        // Without this removal a later join would still send an order whose caller has already
        // been told that it failed. Joined after 3000 ms, the order goes out and the timer is
        // cleared; joined after 6000 ms, it was rejected at 5000.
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
    // The tag goes out with the record and into the inbox, which drops a second record with a
    // known tag. The local copy is taken only after the group has accepted the message.
    const sent = { ...record, msg_tag: messageId() };
    await this.sendText(sent, 'MSG_PRIORITY_HIGH');
    this.inbox.takeRecord(sent, ownUserId());
  }

  untilSent<Result>(sending: Promise<Result>): Promise<Result> {
    // Serves both outcomes, so the promise derived below doesn't reject. The caller gets the
    // original promise and must handle its failure.
    const end = () => void this.underWay.delete(sending);
    this.underWay.add(sending);
    sending.then(end, end);
    return sending;
  }

  async allSent(): Promise<void> {
    // One pass isn't enough: a chat text registers its group retry and its history save before it
    // settles itself, so the set may have grown by then. Failures don't surface here.
    while (this.underWay.size > 0) await Promise.allSettled(this.underWay);
  }

  /**
   * `isChecked` set to true asks for the word check; it doesn't say that one has been done.
   */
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
      // Replaced before the first `await`, so the next text queues behind this one. If this check
      // takes 300 ms and the next 50, the next text still waits the 300. `allSettled` doesn't
      // reject, so a blocked text doesn't stop those after it.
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
      // The errors keep the order of the channels: the gateway's is reported, the group's is
      // thrown to the caller.
      const errors = error instanceof AggregateError ? error.errors : [error];
      publicClassReport({ content: 'send_msg_error', error: errors[0] });
      throw errors.at(-1);
    }
    publicClassReport({ content: 'send_msg', params: { msgContent: record } });
    this.inbox.takeRecord(record, ownUserId());
    // Viewers may hear the group alone.
    this.untilSent(inGroup.catch(() => insist(tellGroup))).catch(leaveTrace);
    // The sender doesn't wait for the save, and its failure is only reported, since the text is
    // already out. `allSent` does wait for it.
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
      .catch(leaveTrace);
    if (answer?.code !== BLOCKED) return;
    const isExplained = Number(answer.bizCode) === EXPLAINED;
    // With code 1 and `bizCode` "110" the list stays empty and the server's message is emitted
    // instead; with another `bizCode` the words found are emitted, or an empty list if none were
    // named.
    const words = (!isExplained && answer.data?.sensitive_word) || [];
    if (isExplained) this.emit('textBlocked', answer.msg);
    else this.emit('hitSensitiveWord', { words });
    // Ends `sendChat` before either channel has got the text.
    throw new BlockedText(words);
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
    // An answer without a code counts as accepted. A throw here only fails this channel; the text
    // still succeeds if the group takes it.
    if ((answer?.code ?? ACCEPTED) !== ACCEPTED) throw new Error('The message gateway refused the message');
  }
}
