import { bigClassIpc } from '@classroom/bridge';
import { ImCustomMsgKinds } from '@classroom/constants/im-messages';
import { usePersonalInfoModule } from '@classroom/store';
import { createBoardMessage, hearBoardMessage, type BoardRecord } from '@foundation/board';
import type { Cloud } from '@foundation/cloud';
import { bigClassKpiReport, ErrorTypes, reportError } from '@foundation/reports';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import {
  GroupTip,
  type ImClient,
  type ImError,
  type ImEvent,
  type ImEventName,
  type ImMessage,
  type MessageOf,
} from '@platform/im/contract';
import { SYSTEM_MESSAGE } from '../messages/records';
import type { RoomOptions } from '../room-options';
import { readNotice, type NoticeEvents } from './notices';

/** Before a login or an entry into the group that has failed is tried again; longer after each failure. */
const RETRY_PAUSE_MS = 2000;
const LONGEST_RETRY_PAUSE_MS = 20_000;

/** The join failed because the user is in the group already. */
const ALREADY_JOINED = [10013, -12];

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
  tim: ImClient | null = null;
  private userId = '';
  private roomId = '';
  /** The login works, but this client is not in the group: joined at the latest when the network is back. */
  private isJoinDue = false;
  private failures = 0;
  private retryTimer: ReturnType<typeof setTimeout> | undefined;
  private hasLeft = false;
  private readonly subscriptions: [name: ImEventName, handler: (event: never) => void][] = [
    [
      'ERROR',
      ({ data }: ImEvent<'ERROR'>) => {
        this.fail('onSDKError', data);
        this.tryAgain(() => this.login(this.renewSign));
      },
    ],
    ['SDK_READY', () => void this.joinRoom()],
    ['SDK_NOT_READY', () => this.leave('onSDKNotReady')],
    ['MESSAGE_RECEIVED', ({ data }: ImEvent<'MESSAGE_RECEIVED'>) => data.forEach((one) => this.take(one))],
    ['KICKED_OUT', () => this.emit('kicked-out')],
    [
      'NET_STATE_CHANGE',
      ({ data }: ImEvent<'NET_STATE_CHANGE'>) => {
        this.emit('connection', data.state === 'connected');
        if (data.state !== 'connected' || !this.isJoinDue) return;
        report('重新加入房间');
        void this.joinRoom();
      },
    ],
  ];

  constructor(
    private readonly cloud: Pick<Cloud, 'createImClient'>,
    /** The service accepts a signature for a day only. */
    private readonly renewSign: () => Promise<string>,
  ) {
    super();
  }

  async enterRoom({ userId, roomId, sdkInfo }: RoomOptions): Promise<void> {
    Object.assign(this, { userId, roomId });
    report('创建sdk实例', sdkInfo.sdkAppId);
    try {
      this.tim = await this.cloud.createImClient({ SDKAppID: sdkInfo.sdkAppId });
    } catch (error) {
      this.fail('IM登录失败', error);
      return;
    }
    report('需要login');
    if (await this.login(() => sdkInfo.userSig)) report('IM登录成功');
  }

  private async login(sign: () => string | Promise<string>): Promise<boolean> {
    report('im登录-initEvent');
    this.uninitEvent();
    this.initEvent();
    try {
      const userSig = await sign();
      if (this.hasLeft) return false;
      await this.tim!.login({ userID: this.userId, userSig });
      return true;
    } catch (error) {
      this.fail('IM登录失败', error);
      // The client comes back by itself only to a connection that once stood.
      this.tryAgain(() => this.login(this.renewSign));
      return false;
    }
  }

  private tryAgain(step: () => Promise<unknown>): void {
    if (this.hasLeft) return;
    this.failures += 1;
    const pause = Math.min(LONGEST_RETRY_PAUSE_MS, this.failures * RETRY_PAUSE_MS);
    clearTimeout(this.retryTimer);
    this.retryTimer = setTimeout(() => void step(), pause);
  }

  private initEvent(): void {
    for (const [name, handler] of this.subscriptions) this.tim?.on(name, handler as () => void);
  }

  private uninitEvent(): void {
    for (const [name, handler] of this.subscriptions) this.tim?.off(name, handler as () => void);
  }

  private async joinRoom(): Promise<void> {
    clearTimeout(this.retryTimer);
    this.isJoinDue = false;
    try {
      await this.joinGroup();
    } catch (error) {
      this.isJoinDue = true;
      this.fail('joinRoom失败', error);
      this.tryAgain(() => this.joinRoom());
      return;
    }
    this.failures = 0;
    this.emit('boardGroupJoined');
    this.emit('joinGroup', this.userId);
    this.emit('txIm-enter-room', true);
    report('joinRoom成功');
    const { user_name, avatar, role } = usePersonalInfoModule().getUserInfo;
    void this.updateMyProfile({ user_name, avatar, role });
  }

  private async joinGroup(): Promise<void> {
    try {
      const { data } = await this.tim!.joinGroup({ groupID: this.roomId, type: 'GRP_AVCHATROOM' });
      if (data.status === 'JOIN_STATUS_WAIT_APPROVAL') throw new Error('The group wants to approve members');
    } catch (error) {
      if (!ALREADY_JOINED.includes((error as ImError).code)) throw error;
    }
  }

  private leave(step: string, detail?: unknown): void {
    report(step, detail);
    this.emit('txIm-enter-room', false);
  }

  private fail(step: string, error: unknown): void {
    reportError(ErrorTypes.IM, asRecord(error));
    this.leave(step, asRecord(error));
  }

  async updateMyProfile(info: { user_name?: string; avatar?: string; role?: number }): Promise<void> {
    const { user_name: nick, avatar, role } = info;
    const changes = Object.entries({ nick, avatar, role }).filter(([, value]) => value !== undefined);
    try {
      await this.tim?.updateMyProfile(Object.fromEntries(changes));
      report('更新资料成功');
    } catch (error) {
      reportError(ErrorTypes.IM, asRecord(error));
      report('更新资料失败', asRecord(error));
    }
  }

  /** Never rejects: a failed logout must not stop the closing of the class. */
  async logout(): Promise<void> {
    this.hasLeft = true;
    clearTimeout(this.retryTimer);
    this.uninitEvent();
    await this.attempt('IM登出失败', () => this.tim?.logout());
  }

  async quitClassroom(): Promise<void> {
    if (this.roomId) await this.attempt('quitGroup', () => this.tim?.quitGroup(this.roomId));
  }

  private async attempt(step: string, action: () => Promise<unknown> | undefined): Promise<void> {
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

  createCustomMsg({ type, data, userId }: { type: string; data: string; userId?: string }): ImMessage {
    return this.client().createCustomMessage({
      ...(userId ? { to: userId, conversationType: 'CONV_C2C' } : this.toGroup()),
      priority: 'MSG_PRIORITY_HIGH',
      payload: { data, description: type, extension: SYSTEM_MESSAGE },
    });
  }

  private client(): ImClient {
    if (!this.tim) throw new Error('The messaging service is not ready');
    return this.tim;
  }

  private toGroup() {
    return { to: this.roomId, conversationType: 'CONV_GROUP' } as const;
  }

  /** Resolves with nothing when the service refuses; the caller decides on another try. */
  sendGroupMsg(message: ImMessage) {
    return this.client().sendMessage(message).catch(reportRefusal);
  }

  resendMsg(message: ImMessage) {
    return this.client().resendMessage(message).catch(reportRefusal);
  }

  /** Tells the room what was drawn; a large record goes as a file. Rejects when a second try fails, too. */
  async sendBoardInfo(record: BoardRecord): Promise<void> {
    const message = createBoardMessage(this.client(), this.roomId, record);
    if (await this.sendGroupMsg(message)) return;
    try {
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
      bigClassIpc.consoleLog(error, 'error');
    }
  }

  private receive(message: ImMessage): void {
    if (message.type === 'TIMGroupSystemNoticeElem') {
      if (message.to === this.roomId) this.receiveNotice(message.payload.userDefinedField);
      return;
    }
    const isForRoom = message.conversationType === 'CONV_GROUP' && message.to === this.roomId;
    if (isForRoom) this.receiveDrawing(message);
    const isForOneself = message.conversationType === 'CONV_C2C' && message.to === this.userId;
    if (message.type === 'TIMCustomElem') {
      const { extension, description } = message.payload;
      if (extension !== SYSTEM_MESSAGE || !(isForRoom || isForOneself)) return;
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
    hearBoardMessage(message, (record) => this.emit('boardSyncDataReceived', record)).catch((error) => {
      if (message.type === 'TIMFileElem') reportError(ErrorTypes.IM, asRecord(error));
      else bigClassIpc.consoleLog(error, 'error');
    });
  }

  private receiveNotice(text: string): void {
    const told = readNotice(text, usePersonalInfoModule().getUserInfo.real_user_id ?? '');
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

function reportRefusal(error: unknown): undefined {
  reportError(ErrorTypes.IM, asRecord(error));
  return undefined;
}

/** Errors have no fields of their own that JSON would keep. */
const asRecord = (error: unknown): object =>
  error instanceof Error ? { ...error, message: error.message } : { ...(error as object) };

function report(api_msg: string, detail?: unknown): void {
  const content = detail === undefined ? {} : { report_content: JSON.stringify(detail) };
  bigClassKpiReport({ api_msg, ...content }, { kpi_key: 'imInit' });
}
