import { maskSecrets } from '@common/masking';
import { messageTime } from '@common/message-id';
import { bigClassIpc } from '@classroom/bridge';
import type { ContentItem } from '@classroom/chat';
import type { ClassMessage, ClassMessageKind } from '@classroom/constants/class-messages';
import { ChatMessageStates, ImCustomMsgKinds as Kinds, MAXIMUM_SENDS } from '@common/class-message-kinds';
import { usePersonalInfoModule } from '@classroom/store';
import { leaveTrace } from '@foundation/http';
import { bigClassKpiReport, ErrorTypes, reportError } from '@foundation/reports';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { randomId } from '@foundation/utilities/text';
import type { ImMessage, MessageOf } from '@platform/im/contract';
import type { RoomOptions } from '../room-options';
import type { GatewayChannel } from './gateway-channel';
import { ReceivedIds } from '@foundation/utilities/received-ids';
import { LateMessages, type Said } from './late-messages';
import {
  parseData,
  SYSTEM_MESSAGE,
  toWireRecord,
  withData,
  type CustomMessage,
  type OutgoingMessage,
  type TextMessage,
  type WireRecord,
} from './records';

/** The part of the IM wrapper that this service uses. */
interface GroupChannel {
  enterRoom(options: RoomOptions): unknown;
  createTextMsg(text: string): ImMessage;
  createCustomMsg(message: { type: string; data: string; userId?: string }): ImMessage;
  /** Resolve with the service's answer, or with nothing when it refused. */
  sendGroupMsg(message: ImMessage): Promise<unknown>;
  resendMsg(message: ImMessage): Promise<unknown>;
  on(name: 'txIm-enter-room' | 'connection', handler: (isThere: boolean) => void): () => void;
  on(name: 'txIm-get-textMsg', handler: (message: MessageOf<'TIMTextElem'>) => void): () => void;
  on(name: 'txIm-get-customMsg', handler: (message: MessageOf<'TIMCustomElem'>) => void): () => void;
}

/** Decides whether a message may take effect, and corrects what its sender claims. False drops it. */
export type MessageCheck = (message: TextMessage | CustomMessage) => boolean | Promise<boolean>;

type FailedMessage = CustomMessage | ClassMessage;

/** IM is usually there by then; after this time the gateway goes ahead without it. */
const IM_PATIENCE_MS = 3000;

type MessageEvents = {
  /** Each time the IM service tells whether it has entered the room. */
  'txim-init': [entered: boolean];
  /** The gateway carries messages, though IM has not entered the room. */
  'gateway-alone': [];
  getTextMsg: [message: TextMessage];
  getCustomMsg: [message: CustomMessage];
  /** Its sender may not send it, or is not known yet. */
  dropped: [message: TextMessage | CustomMessage];
  /**
   * Two members have given contrary orders, about this user or the class, and the older one came last, as after a break.
   * This client has obeyed it; the server may hold the newer one. `isForAll`: so have all members.
   */
  contested: [kind: number, isForAll: boolean];
  /**
   * An own order of this kind to all students has missed some of them. It can't be sent again as it is, because another
   * order counts for one of them since.
   */
  'half-heard': [kind: number];
  sendTextSuccess: [message: TextMessage];
  sendTextFail: [message: TextMessage | string];
  sendCustomSuccess: [message: CustomMessage];
  sendCustomFail: [message: FailedMessage];
  /* Views tell each other of pictures by these. */
  picturePreview: [picture: ContentItem];
  getTopBarCaptureData: [dataUrl: string];
} & { [Kind in ClassMessageKind as `getCustomMsg-${Kind}`]: [message: CustomMessage<Kind>] } & {
  [Kind in ClassMessageKind as `sendCustomSuccess-${Kind}`]: [message: CustomMessage<Kind>];
} & { [Kind in ClassMessageKind as `sendCustomFail-${Kind}`]: [message: CustomMessage<Kind>] };

/**
 * `quorvoMsg`: every text and custom message of the class. Each goes out on two channels, the IM group and
 * the platform's gateway, and counts as sent when one of them took it; each arrives once.
 */
export class ClassMessageService extends TinyEventEmitter<MessageEvents> {
  private txImCanUse = false;
  /** False in a short break, in which the room isn't left. */
  private isGroupConnected = true;
  private quorvoImCanUse = false;
  private gatewayTimer: ReturnType<typeof setTimeout> | undefined;
  private roomId = '';
  private readonly sending = new Map<OutgoingMessage, Said>();
  private readonly received = new ReceivedIds();
  /** Messages wait here while the sender of an earlier one is looked up, so that none overtakes it. */
  private waiting: Promise<void> | undefined;
  private readonly late = new LateMessages(
    async (message) => this.txImCanUse && this.txIm.resendMsg(message).then(isTaken, () => false),
    (kind) => this.emit('half-heard', kind),
  );

  constructor(
    private readonly txIm: GroupChannel,
    private readonly quorvoIm: GatewayChannel,
    private readonly check: MessageCheck,
  ) {
    super();
    txIm.on('txIm-enter-room', (entered) => this.followGroup(entered));
    txIm.on('connection', (isConnected) => (this.isGroupConnected = isConnected));
    txIm.on('txIm-get-textMsg', (message) => this.receive(toWireRecord(message, Kinds.TEXT_MSG)));
    txIm.on('txIm-get-customMsg', (message) => this.receiveFromGroup(message));
    quorvoIm.on('quorvoIm-enter-room', (entered) => this.followGateway(entered));
    quorvoIm.on('quorvoIm-get-msg', (record) => this.receiveFromGateway(record));
  }

  /** A message would go out at once. */
  get isConnected(): boolean {
    return this.quorvoIm.isConnected || (this.txImCanUse && this.isGroupConnected);
  }

  /** An own message of this kind has not gone out yet; of those about members only the ones about the same. */
  isSending(kind: number, userId?: string): boolean {
    return [...this.sending].some(
      ([{ qvMsg }, { member }]) => qvMsg.type === kind && member?.userId === userId,
    );
  }

  enterRoom(options: RoomOptions): void {
    bigClassKpiReport({ api_msg: 'txim和quorvoim进房' }, { kpi_key: 'imInit' });
    this.roomId = options.roomId;
    void this.txIm.enterRoom(options);
    this.quorvoIm.enterRoom(options);
  }

  /** Nothing for an empty text, or when no message could be made. */
  sentTextMsg(text: string): TextMessage | undefined {
    const message = this.createTextMsg(text);
    return message && (this.sentTextMsgUsingMessage(message) as TextMessage);
  }

  /** To the room, or to one member. Its outcome comes as an event after this call has returned. */
  sentCustomMsg<Kind extends ClassMessageKind>(request: ClassMessage<Kind>): CustomMessage<Kind> | undefined {
    const message = this.createCustomMsg(request as ClassMessage);
    return message && (this.sentCustomMsgUsingMessage(message) as CustomMessage<Kind>);
  }

  createTextMsg(text: string): OutgoingMessage | undefined {
    if (!text) return undefined;
    try {
      return this.outgoing(() => this.txIm.createTextMsg(text), { text }, Kinds.TEXT_MSG);
    } catch (error) {
      bigClassIpc.consoleLog(error, 'error');
      queueMicrotask(() => this.emit('sendTextFail', text));
      return undefined;
    }
  }

  createCustomMsg(request: ClassMessage): OutgoingMessage | undefined {
    const { type, data, userId } = request;
    try {
      const text = JSON.stringify(data);
      const fields = { type: String(type), data: text, ...(userId ? { userId } : {}) };
      const create = () => this.txIm.createCustomMsg(fields);
      if (userId) return { ...this.outgoing(create, undefined, type), isPrivate: true };
      const payload = { data: text, description: fields.type, extension: SYSTEM_MESSAGE };
      return this.outgoing(create, payload, type);
    } catch (error) {
      bigClassIpc.consoleLog(error, 'error');
      queueMicrotask(() => this.emitOutcome('sendCustomFail', request as CustomMessage));
      return undefined;
    }
  }

  /** Sends an existing message, also once more; gives what listeners will get of it. */
  sentTextMsgUsingMessage(message: OutgoingMessage): WireRecord {
    void this.send(message);
    return { ...message.qvMsg };
  }

  sentCustomMsgUsingMessage(message: OutgoingMessage): CustomMessage {
    void this.send(message);
    return withData(message.qvMsg, parseData(message.qvMsg));
  }

  /** Handles a message of the room's stored past like one that arrives now. */
  hear(message: ClassMessage): void {
    this.emitSafely(`getCustomMsg-${message.type}`, message as CustomMessage);
  }

  /** Until IM is there, a message for the gateway alone is made of `payload`. */
  private outgoing(create: () => ImMessage, payload: object | undefined, type: number): OutgoingMessage {
    const { user_id = '', user_name = '', avatar = '' } = usePersonalInfoModule().getUserInfo;
    let txMsg: ImMessage;
    let isGatewayOnly = false;
    try {
      txMsg = create();
    } catch (error) {
      if (!payload || !this.quorvoImCanUse) throw error;
      isGatewayOnly = true;
      const ID = `${user_id}-${messageTime()}-${randomId()}`;
      txMsg = { ID, from: user_id, to: this.roomId, nick: '', avatar: '', payload } as ImMessage;
    }
    const qvMsg = toWireRecord(txMsg, type);
    qvMsg.nick ||= user_name;
    qvMsg.avatar ||= avatar;
    const state = ChatMessageStates.INITIAL;
    return { txMsg, qvMsg, state, sendConut: 0, isPrivate: false, isGatewayOnly };
  }

  private async send(message: OutgoingMessage): Promise<void> {
    if (message.state === ChatMessageStates.SENDING) return;
    message.state = ChatMessageStates.SENDING;
    const { qvMsg } = message;
    const said = this.late.note({ type: qvMsg.type, data: parseData(qvMsg), id: qvMsg.id });
    this.sending.set(message, said);
    let hasGone = await this.sendOnce(message, said, 'sendGroupMsg');
    if (!hasGone) message.sendConut += 1;
    const mayRepeat = qvMsg.needResend && message.sendConut < MAXIMUM_SENDS;
    if (!hasGone && mayRepeat && !this.late.isReplaced(said)) {
      hasGone = await this.sendOnce(message, said, 'resendMsg');
      if (!hasGone) message.sendConut += 1;
    }
    this.sending.delete(message);
    if (!hasGone) this.late.takeBack(said);
    const state = hasGone ? ChatMessageStates.SENT : ChatMessageStates.FAILED;
    message.state = state;
    qvMsg.state = state;
    qvMsg.sendConut = message.sendConut;
    if (!hasGone) reportError(ErrorTypes.LOST_CHAT_MESSAGE, maskSecrets({ ...qvMsg }));

    if (qvMsg.type === Kinds.TEXT_MSG) {
      this.emit(hasGone ? 'sendTextSuccess' : 'sendTextFail', qvMsg as TextMessage);
    } else {
      const record = withData(qvMsg, parseData(qvMsg));
      this.emitOutcome(hasGone ? 'sendCustomSuccess' : 'sendCustomFail', record);
    }
  }

  /** True as soon as one channel took it; false once each has refused, or when there is none. */
  private sendOnce(
    { isPrivate, isGatewayOnly, txMsg, qvMsg }: OutgoingMessage,
    said: Said,
    operation: 'sendGroupMsg' | 'resendMsg',
  ): Promise<boolean> {
    const attempts: Promise<boolean>[] = [];
    const sendToGroup = () => this.txIm[operation](txMsg).then(isTaken);
    const toGroup =
      this.txImCanUse &&
      !isGatewayOnly &&
      this.late
        .goFirst()
        .then(sendToGroup)
        .catch((error) => (leaveTrace(error), false));
    if (toGroup) attempts.push(toGroup);
    if (this.quorvoImCanUse && !isPrivate) {
      const toGateway = this.quorvoIm.sendMsg(qvMsg).then((isSent) => {
        if (isSent) this.late.hear(said);
        return isSent;
      });
      attempts.push(toGateway);
      if (qvMsg.needResend && !isGatewayOnly) {
        const follow = ([isSent, isKnown]: boolean[]) => isSent && !isKnown && this.late.add(said, txMsg);
        Promise.all([toGateway, toGroup]).then(follow).catch(leaveTrace);
      }
    }
    const taken = attempts.map((attempt) => attempt.then((isSent) => isSent || Promise.reject()));
    return Promise.any(taken).catch(() => false);
  }

  private emitOutcome(name: 'sendCustomSuccess' | 'sendCustomFail', message: CustomMessage): void {
    this.emitSafely(`${name}-${message.type}`, message);
    this.emitSafely(name, message);
  }

  private followGateway(entered: boolean): void {
    this.quorvoImCanUse = entered;
    clearTimeout(this.gatewayTimer);
    if (!entered) return;
    this.gatewayTimer = setTimeout(() => {
      if (!this.txImCanUse) this.emit('gateway-alone');
    }, IM_PATIENCE_MS);
  }

  private followGroup(entered: boolean): void {
    bigClassKpiReport(
      { api_msg: `加入房间${entered ? '成功' : '失败'}`, report_content: entered },
      { kpi_key: 'imInit' },
    );
    this.txImCanUse = entered;
    if (entered) void this.late.flush();
    this.emit('txim-init', entered);
  }

  private receiveFromGroup(message: MessageOf<'TIMCustomElem'>): void {
    const record = toWireRecord(message, Number(message.payload.description));
    reportAnswer(record, '答题器-handleTxImCustomMsg-1');
    this.receive(record);
  }

  /** The gateway tells the room everything, one's own messages as well. */
  private receiveFromGateway(record: WireRecord): void {
    const { userId, toId } = record;
    if (userId === usePersonalInfoModule().getSelfUserId || toId !== this.roomId) return;
    reportAnswer(record, '答题器-handleQuorvoImMsg-1');
    this.receive(record);
  }

  private receive(record: WireRecord): void {
    // Ids come from the senders: nobody's message passes for the copy of another's.
    if (!this.received.isNew(`${record.userId} ${record.realId}`)) return;
    const isText = record.type === Kinds.TEXT_MSG;
    const data = isText ? undefined : parseData(record);
    if (!isText && !data) {
      bigClassIpc.consoleLog(`A message of kind ${record.type} could not be read`, 'warn');
      return;
    }
    const message = isText ? (record as TextMessage) : withData(record, data);
    this.inOrder(() => {
      const verdict = this.check(message);
      if (typeof verdict === 'boolean') this.deliver(message, verdict);
      else return verdict.then((isAllowed) => this.deliver(message, isAllowed));
    });
  }

  private deliver(message: TextMessage | CustomMessage, isAllowed: boolean): void {
    if (!isAllowed) {
      const line = `Dropped a message of kind ${message.type} from ${message.userId}, who may not send it`;
      bigClassIpc.consoleLog(line, 'warn');
      this.emit('dropped', message);
      return;
    }
    if (message.type === Kinds.TEXT_MSG) return this.emitSafely('getTextMsg', message);
    if (this.late.isOvertaken(message)) return;
    const newer = this.late.contestedBy(message, usePersonalInfoModule().getSelfUserId);
    if (newer) this.emit('contested', message.type, !newer.member);
    this.late.note(message);
    reportAnswer(message, '答题器-getCustomMsg');
    this.emitSafely(`getCustomMsg-${message.type}`, message);
    this.emitSafely('getCustomMsg', message);
  }

  /** Runs it after the messages that have come before it, at once if none waits. */
  inOrder(task: () => Promise<void> | void): void {
    const started = this.waiting ? this.waiting.then(task) : task();
    if (!started) return;
    const end = Promise.resolve(started).catch((error) => bigClassIpc.consoleLog(error, 'error'));
    const waiting = end.then(() => {
      if (this.waiting === waiting) this.waiting = undefined;
    });
    this.waiting = waiting;
  }

  /** A listener that fails must not take the message from the others, nor its sender's outcome. */
  private emitSafely(name: keyof MessageEvents, message: TextMessage | CustomMessage): void {
    try {
      (this as unknown as TinyEventEmitter).emit(name, message);
    } catch (error) {
      bigClassIpc.consoleLog(error, 'error');
      bigClassKpiReport({ report_content: String(error) }, { kpi_key: 'answerLog' });
    }
  }
}

type ImAnswer = { code?: number; data?: { message?: unknown } } | undefined;
const isTaken = (answer: unknown): boolean =>
  (answer as ImAnswer)?.code === 0 && Boolean((answer as ImAnswer)?.data?.message);

function reportAnswer(record: { type: number }, api_msg: string): void {
  if (record.type !== Kinds.SET_ANSWER_MSG) return;
  bigClassKpiReport({ api_msg, report_content: JSON.stringify(record) }, { kpi_key: 'answerLog' });
}
