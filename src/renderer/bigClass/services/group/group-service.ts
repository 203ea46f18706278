/*
 * Connects the class with its group in the messaging service: it enters and leaves the room, sends
 * messages and turns incoming ones into typed events. The entry object owns the client and tells
 * of joins, losses and failures, which the constructor translates into events and reports.
 * `enterRoom` has to come first, because it stores the ids by which outgoing messages are
 * addressed and incoming ones sorted. Incoming messages pass from `take` to `receive`, which
 * splits them into notices, drawings, orders, texts and tips.
 */
import { bigClassIpc } from '@classroom/bridge';
import { ImCustomMsgKinds } from '@common/class-message-kinds';
import { usePersonalInfoModule } from '@classroom/store';
import { createBoardMessage, hearBoardMessage, type BoardRecord } from '@foundation/board';
import type { Cloud } from '@foundation/cloud';
import { GroupEntry } from '@foundation/cloud/group-entry';
import { leaveTrace } from '@foundation/http';
import { bigClassKpiReport, ErrorTypes, reportError } from '@foundation/reports';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { GroupTip, type ImClient, type ImMessage, type MessageOf } from '@platform/im/contract';
import { SYSTEM_MESSAGE } from '../messages/records';
import type { RoomOptions } from '../room-options';
import { readNotice, type NoticeEvents } from './notices';

/**
 * Keyed by the step that the entry names when it fails; the text goes into the report.
 */
const FAILURES = { login: 'IM登录失败', join: 'joinRoom失败', service: 'onSDKError' } as const;

/**
 * `txIm-enter-room` is no one-time answer: it comes with true after each join and with false after
 * each loss or failure.
 */
interface GroupEvents extends NoticeEvents {
  'txIm-enter-room': [entered: boolean];
  boardGroupJoined: [];
  joinGroup: [ownId: string];
  'txIm-get-textMsg': [message: MessageOf<'TIMTextElem'>];
  'txIm-get-customMsg': [message: MessageOf<'TIMCustomElem'>];
  boardSyncDataReceived: [record: BoardRecord];
  onTICMemberJoin: [userIds: string[]];
  onTICMemberQuit: [userIds: string[]];
  'kicked-out': [];
  /** False while the connection is sought again. */
  connection: [isConnected: boolean];
}

/** `quorvoTim`: the class's group of the messaging service. */
export class GroupService extends TinyEventEmitter<GroupEvents> {
  /**
   * Both ids are set by `enterRoom` and compared with the address of each incoming message.
   */
  private userId = '';
  private roomId = '';
  private readonly entry: GroupEntry;

  constructor(
    cloud: Pick<Cloud, 'createImClient'>,
    /** The service accepts a signature for a day only. */
    private readonly renewSign: () => Promise<string>,
  ) {
    super();
    this.entry = new GroupEntry(cloud);
    this.entry.on('joined', () => this.joined());
    this.entry.on('lost', () => this.leave('onSDKNotReady'));
    this.entry.on('failed', (step, error) => this.fail(FAILURES[step], error));
    // Only reported. The listeners learn that the room is not entered from `failed`.
    this.entry.on('groupFailed', (error) => report('joinGroup失败', asRecord(error)));
    this.entry.on('rejoining', () => report('重新加入房间'));
    // Logs in with a fresh signature instead of the one that `enterRoom` was given.
    this.entry.on('loginDue', () => void this.login(this.renewSign));
    this.entry.on('replaced', () => this.emit('kicked-out'));
    this.entry.on('messages', (messages) => messages.forEach((one) => this.take(one)));
    this.entry.on('network', (state) => this.emit('connection', state === 'connected'));
  }

  async enterRoom({ userId, roomId, sdkInfo: { sdkAppId, userSig } }: RoomOptions): Promise<void> {
    // Stored before the entry opens, so that events raised on the way already find them.
    Object.assign(this, { userId, roomId });
    report('创建sdk实例', sdkAppId);
    try {
      await this.entry.open({ userId, groupIds: [roomId], sdkAppId });
    } catch (error) {
      this.fail(FAILURES.login, error);
      // Without an opened entry there is nothing to log in to. The caller sees no rejection; the
      // failure was told by `txIm-enter-room` with false.
      return;
    }
    report('需要login');
    // A successful login is not yet an entered room: that is told by `joined`.
    if (await this.login(() => userSig)) report('IM登录成功');
  }

  /**
   * Resolves with false instead of rejecting, so that the `loginDue` handler can ignore the
   * result.
   */
  private login(sign: () => string | Promise<string>): Promise<boolean> {
    report('im登录-initEvent');
    return this.entry.login(sign).then(
      () => true,
      // Told by the event, and tried again.
      () => false,
    );
  }

  /**
   * Runs after each join, also a repeated one. The board and the own id are announced before the
   * room counts as entered. The profile is sent without waiting; its failure is handled in
   * `updateMyProfile`.
   */
  private joined(): void {
    this.emit('boardGroupJoined');
    this.emit('joinGroup', this.userId);
    this.emit('txIm-enter-room', true);
    report('joinRoom成功');
    const { user_name, avatar, role } = usePersonalInfoModule().getUserInfo;
    void this.updateMyProfile({ user_name, avatar, role });
  }

  private leave(step: string, detail?: unknown): void {
    report(step, detail);
    this.emit('txIm-enter-room', false);
  }

  /**
   * Records the error and then takes the same way as a lost connection, so listeners hear false in
   * both cases.
   */
  private fail(step: string, error: unknown): void {
    reportError(ErrorTypes.IM, asRecord(error));
    this.leave(step, asRecord(error));
  }

  async updateMyProfile(info: { user_name?: string; avatar?: string; role?: number }): Promise<void> {
    const { user_name: nick, avatar, role } = info;
    // Drops only what is undefined. A role of 0 stays: `{ user_name: 'Ann', role: 0 }` becomes `{
    // nick: 'Ann', role: 0 }`, and the avatar is left as it was.
    const changes = Object.entries({ nick, avatar, role }).filter(([, value]) => value !== undefined);
    try {
      await this.entry.client?.updateMyProfile(Object.fromEntries(changes));
      report('更新资料成功');
    } catch (error) {
      reportError(ErrorTypes.IM, asRecord(error));
      report('更新资料失败', asRecord(error));
    }
  }

  /** Never rejects: a failed logout must not stop the closing of the class. */
  async logout(): Promise<void> {
    await this.attempt('IM登出失败', () => this.entry.logout());
  }

  async quitClassroom(): Promise<void> {
    await this.attempt('quitGroup', () => this.entry.quit());
  }

  /**
   * Turns a rejection or a throw of the action into a report and a log line, so that leaving goes
   * on.
   */
  private async attempt(step: string, action: () => Promise<unknown>): Promise<void> {
    try {
      await action();
    } catch (error) {
      reportError(ErrorTypes.IM, asRecord(error));
      bigClassIpc.consoleLog(`${step}: ${JSON.stringify(asRecord(error))}`, 'info');
    }
  }

  /* These three throw while the service is not ready. */

  createTextMsg(text: string): ImMessage {
    return this.client().createTextMessage({ ...this.toGroup(), payload: { text } });
  }

  /**
   * With a `userId` the message goes to that member alone, otherwise to the room. The type travels
   * as the description, and the extension marks the message as an order: `receive` ignores custom
   * messages without it.
   */
  createCustomMsg({ type, data, userId }: { type: string; data: string; userId?: string }): ImMessage {
    return this.client().createCustomMessage({
      ...(userId ? { to: userId, conversationType: 'CONV_C2C' } : this.toGroup()),
      priority: 'MSG_PRIORITY_HIGH',
      payload: { data, description: type, extension: SYSTEM_MESSAGE },
    });
  }

  private client(): ImClient {
    if (!this.entry.client) throw new Error('The messaging service is not ready');
    return this.entry.client;
  }

  private toGroup() {
    return { to: this.roomId, conversationType: 'CONV_GROUP' } as const;
  }

  /** Resolves with nothing when the service refuses; the caller decides on another try. */
  sendGroupMsg(message: ImMessage) {
    // Only a refusal by the service becomes undefined. A missing client throws at once, before
    // there is a promise to catch.
    return this.client().sendMessage(message).catch(reportRefusal);
  }

  resendMsg(message: ImMessage) {
    return this.client().resendMessage(message).catch(reportRefusal);
  }

  /** Tells the room what was drawn; a large record goes as a file. Rejects when a second try fails, too. */
  async sendBoardInfo(record: BoardRecord): Promise<void> {
    const message = createBoardMessage(this.client(), this.roomId, record);
    // A refusal was already reported and arrives here as undefined, which leads to the second try.
    if (await this.sendGroupMsg(message)) return;
    try {
      // Calls the client directly, because `resendMsg` would swallow the rejection that the caller
      // is promised.
      await this.client().resendMessage(message);
    } catch (error) {
      reportError(ErrorTypes.IM, asRecord(error));
      throw error;
    }
  }

  /** A listener that fails on one message must not take the next ones from the class. */
  private take(message: ImMessage): void {
    try {
      this.receive(message);
    } catch (error) {
      leaveTrace(error);
    }
  }

  /**
   * Notices are dealt with first and end here, whichever room they name. Of the rest, room
   * messages may be drawings, orders, texts or tips, while private ones count only as orders.
   */
  private receive(message: ImMessage): void {
    if (message.type === 'TIMGroupSystemNoticeElem') {
      if (message.to === this.roomId) this.receiveNotice(message.payload.userDefinedField);
      return;
    }
    const isForRoom = message.conversationType === 'CONV_GROUP' && message.to === this.roomId;
    // Tried for room messages of each type, since a drawing may come as a custom message or as a
    // file.
    if (isForRoom) this.receiveDrawing(message);
    const isForOneself = message.conversationType === 'CONV_C2C' && message.to === this.userId;
    if (message.type === 'TIMCustomElem') {
      const { extension, description } = message.payload;
      // Drawings sent as custom messages end here too: they carry another extension and were
      // handled above.
      if (extension !== SYSTEM_MESSAGE || !(isForRoom || isForOneself)) return;
      // An extra report; the message is still passed on below.
      if (Number(description) === ImCustomMsgKinds.SET_ANSWER_MSG) this.reportAnswer(message);
      this.emit('txIm-get-customMsg', message);
    } else if (!isForRoom) return;
    else if (message.type === 'TIMTextElem') this.emit('txIm-get-textMsg', message);
    else if (message.type === 'TIMGroupTipElem') {
      const { operationType, userIDList } = message.payload;
      if (operationType === GroupTip.joined) this.emit('onTICMemberJoin', userIDList);
      else if (operationType === GroupTip.left) this.emit('onTICMemberQuit', userIDList);
    }
  }

  private receiveDrawing(message: ImMessage): void {
    // A drawing file that fails is reported as an error; anything else, such as unreadable data,
    // only leaves a trace.
    hearBoardMessage(message, (record) => this.emit('boardSyncDataReceived', record)).catch((error) => {
      if (message.type === 'TIMFileElem') reportError(ErrorTypes.IM, asRecord(error));
      else leaveTrace(error);
    });
  }

  private receiveNotice(text: string): void {
    const told = readNotice(text, usePersonalInfoModule().getUserInfo.real_user_id ?? '');
    // `told` holds the event's name followed by its values. The cast is needed because TypeScript
    // can't match a union of such tuples to one call of `emit`, and `apply` keeps `this`.
    if (told) (this.emit as (...values: unknown[]) => void).apply(this, told);
  }

  private reportAnswer(message: ImMessage): void {
    bigClassKpiReport(
      {
        api_msg: 'tx-收到答题卡im消息',
        report_content: JSON.stringify(message),
        room_id: this.roomId,
        report_user_id: this.userId,
      },
      { kpi_key: 'answerLog' },
    );
  }
}

/**
 * Undefined is the sign of a refusal that `sendBoardInfo` checks for.
 */
function reportRefusal(error: unknown): undefined {
  reportError(ErrorTypes.IM, asRecord(error));
  return undefined;
}

/** Errors have no fields of their own that JSON would keep. */
const asRecord = (error: unknown): object =>
  error instanceof Error ? { ...error, message: error.message } : { ...(error as object) };

function report(api_msg: string, detail?: unknown): void {
  // Without a detail the field is left out; a detail of null would be sent as the text "null".
  const content = detail === undefined ? {} : { report_content: JSON.stringify(detail) };
  bigClassKpiReport({ api_msg, ...content }, { kpi_key: 'imInit' });
}
