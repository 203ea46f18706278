import { BUBBLE_KINDS, LIVE_SYNC } from '@common/live-messages';
import { decodeTextRecord } from '@common/text-record';
import { wait } from '@common/wait';
import { numbersOf } from '@common/wire-numbers';
import { hearBoardMessage } from '@foundation/board';
import { insist, leaveTrace } from '@foundation/http';
import type { TinyEventEmitter } from '@foundation/utilities/emitter';
import { ReceivedIds } from '@foundation/utilities/received-ids';
import { GroupTip, type ImMessage } from '@platform/im/contract';
import { ADMINISTRATOR } from '@platform/im/wire';
import { isOwn, useForbidListModule } from '../../store';
import { textIn } from '../../received';
import type { ImEvents } from '../contract';
import type { RoomOptions } from '../room-options';
import { FloodGate } from './flood';
import type { ReceivedChat, SystemRecord } from './records';
import { hasTaught, isTeacher, mayOrder, mayTell } from './rights';
import { LIBRARY_ACTIONS, SYSTEM_EVENTS } from './system-events';

/** `user_type` of the teaching side; a viewer's client may claim it, too. */
const TEACHER = 1;
/** A viewer who claims to teach has the list of teachers loaded no more often. */
const LOOK_PAUSE_MS = 3000;

interface Look {
  /** From then on the list may be loaded again. */
  end: Promise<unknown>;
  next?: Promise<unknown>;
}

const readOrder = numbersOf<
  Record<'operation_type' | 'source_type' | 'connect_type' | 'connect_mode' | 'prev_connect_mode', number>
>('operation_type', 'source_type', 'connect_type', 'connect_mode', 'prev_connect_mode');
const readChat = numbersOf<ReceivedChat>('content_type', 'user_type');

/** Makes events of what arrives on both channels, once each, after a look at who may send it. */
export class Inbox {
  private readonly received = new ReceivedIds();
  private readonly flood = new FloodGate<ReceivedChat>((records) => this.show(records));
  /** The latest look-ups, by the ids of members who claim to teach. */
  private readonly looks = new Map<string, Look>();

  constructor(
    private readonly im: Pick<TinyEventEmitter<ImEvents>, 'on' | 'emit'>,
    private readonly loadTeachers: () => Promise<unknown>,
  ) {
    // Viewers have read what somebody said before he was muted, and it may have to be taken back.
    im.on('forbid_user_info', () => this.flood.releaseAll());
  }

  /** One bad message must not take the next ones from the room. */
  take(message: ImMessage, { roomId, groupId }: RoomOptions): void {
    try {
      if (message.to === roomId) this.takeFromTeachers(message);
      else if (message.to === groupId) this.takeFromViewers(message);
    } catch (error) {
      leaveTrace(error);
    }
  }

  /** Judges a message again by a list that is newer than it: its sender may have just entered. */
  private lookUp(userId: string, judge: () => void): void {
    const before = this.looks.get(userId);
    const look = before ? (before.next ??= before.end.then(() => this.look(userId))) : this.look(userId);
    look.then(judge).catch(leaveTrace);
  }

  private look(userId: string): Promise<unknown> {
    // A refused list says nothing about him.
    const look = insist(this.loadTeachers).catch(leaveTrace);
    const end = look.then(() => wait(LOOK_PAUSE_MS)).then(() => this.looks.delete(userId));
    this.looks.set(userId, { end });
    return look;
  }

  private takeFromTeachers(message: ImMessage): void {
    hearBoardMessage(message, (record) => this.im.emit('boardSyncDataReceived', record)).catch(leaveTrace);
    if (message.type !== 'TIMCustomElem') return;
    const { extension, description, data } = message.payload;
    if (extension === LIVE_SYNC) this.takeOrder(description, data, message);
  }

  private takeFromViewers(message: ImMessage): void {
    if (message.type === 'TIMGroupTipElem') {
      const { operationType, userIDList } = message.payload;
      if (operationType === GroupTip.joined) userIDList.forEach(() => this.im.emit('add_people_count'));
    } else if (message.type === 'TIMGroupSystemNoticeElem') {
      this.takeNotice(message.payload.userDefinedField);
    } else if (message.type === 'TIMTextElem') {
      const record = decodeTextRecord(message.payload.text);
      if (record) this.takeRecord(record, message.from);
    } else if (message.type === 'TIMCustomElem') {
      const { extension, description, data } = message.payload;
      if (extension === LIVE_SYNC) this.takeOrder(description, data, message);
      else if (!isTeacher(message.from)) return;
      else if (extension === 'send-alarm-im') this.im.emit('show_violation_tips', JSON.parse(data));
      else if (extension === 'sync-admin') this.im.emit('change_quorvo_circle', message.payload);
    }
  }

  /** 3: the live was ended by hand; 4 concerns nobody here. */
  private takeNotice(content: string): void {
    const code = Number.parseInt(content, 10);
    if (code === 3) this.im.emit('liveStopped', content);
    else if (code !== 4) this.im.emit('onCustomGroupNotify', content);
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
      this.tell(kind, message);
      return true;
    };
    if (!obey() && !isTeacher(from)) this.lookUp(from, obey);
  }

  /** Under a name that came over the wire. */
  private tell(name: string, ...values: unknown[]): void {
    (this.im.emit as (name: string, ...values: unknown[]) => void).call(this.im, name, ...values);
  }

  /** From the gateway come chat records alone, under a teacher's name only where it proves its senders. */
  takeCopy(copy: ReceivedChat, provesSenders: boolean): void {
    if (!copy || typeof copy !== 'object' || !('content_type' in copy)) return;
    const record = readChat(copy);
    const author = String(record.user_id);
    const isTeachers = hasTaught(author) || record.user_type === TEACHER;
    if (!isTeachers || provesSenders) this.takeChat(record, author);
  }

  /** Also what this teacher has sent himself. */
  takeRecord(record: object, from: string): void {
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
    for (const record of records.filter(isBubble)) this.im.emit('bubble_event', record);
    const rows = records.filter((record) => !isBubble(record));
    if (rows.length > 0) this.im.emit('get_content_msg', rows);
  }

  private takeSystemRecord(record: SystemRecord, from: string, isListNew = false): void {
    const { system_action: action, msg_tag } = record as { system_action: string; msg_tag?: string };
    if (!mayTell(action, from, record)) {
      if (!isListNew && !isTeacher(from)) this.lookUp(from, () => this.takeSystemRecord(record, from, true));
      return;
    }
    if (msg_tag && !this.received.isNew(msg_tag)) return;
    if (LIBRARY_ACTIONS.has(action)) {
      this.im.emit('libraryChanged', record as never);
      return;
    }
    if (Object.hasOwn(SYSTEM_EVENTS, action)) {
      const [event, ...values] = SYSTEM_EVENTS[action as keyof typeof SYSTEM_EVENTS](record as never);
      this.tell(event, ...values);
    }
  }
}
