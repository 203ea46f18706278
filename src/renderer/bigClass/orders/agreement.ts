import { steadyNow } from '@common/steady-time';
import type { Flag, MemberRecord } from '@common/records';
import { bigClassIpc } from '@classroom/bridge';
import {
  FIELDS_FOR_ALL,
  ImCustomMsgKinds as Kinds,
  isDeviceField,
  isToldFirst,
  MEMBER_ORDERS,
  ORDERED_FIELDS,
  type ClassMessage,
  type OrderedField,
} from '@classroom/constants';
import {
  findMember,
  isStudentMember,
  STORED_MS,
  usePersonalInfoModule,
  useRootStore,
  type UserListAnswer,
} from '@classroom/store';
import { onePerClass } from '../one-per-class';
import { repeatToRoom } from '../services/messages/tell-room';
import type { ServicesRoot } from '../services/services-root';
import { OrderLog, type OwnOrder } from './order-log';
import { EVERYBODY, orderAbout, orderToAll } from './order-messages';

type Services = Pick<ServicesRoot, 'courseManage' | 'quorvoMsg' | 'user'>;

/** Orders that follow each other are looked at together. */
const LOOK_AFTER_MS = 2000;
/** Pause after a failed look. */
const LOOK_AGAIN_MS = 5000;
/** A member who entered within this time after an order has heard the order itself. */
const PROMPT_MS = 1000;

/** A member who returns tells the room of it within this time. */
const ARRIVAL_MS = 5000;

interface Stored {
  flag: Flag;
  askedAt: number;
}

/**
 * The client that gives an order makes sure that room and server hold the same afterwards: it reads the members'
 * list, and corrects what the room was told otherwise.
 */
class Agreement {
  private readonly log: OrderLog;
  /** When to look at each member's orders, by id. */
  private readonly due = new Map<string, number>();
  private readonly corrections = new Set<string>();
  private isLooking = false;

  constructor(private readonly services: Services) {
    this.log = new OrderLog(services);
    services.quorvoMsg.on(`getCustomMsg-${Kinds.STUDENT_INFO}`, () => this.doubtForNewcomer());
    services.quorvoMsg.on('half-heard', (kind) => {
      const field = FIELDS_FOR_ALL.find((one) => MEMBER_ORDERS[one].kind === kind);
      if (field) this.doubt(field, EVERYBODY);
    });
  }

  /** An own message that only says what the server holds: it needn't be stored. */
  isCorrection = (messageId: string): boolean => this.corrections.has(messageId);

  /** `task` brings an order about this member, or these, to the server; those about places also to the room. */
  async during<Result>(
    field: OrderedField,
    userIds: string | readonly string[],
    task: () => Promise<Result>,
    isDoubtful = false,
  ): Promise<Result> {
    const orders = [userIds].flat().map((userId) => this.log.begin(field, userId, isDoubtful));
    try {
      return await task();
    } finally {
      orders.forEach((order) => this.end(order));
    }
  }

  /** Nobody knows whether a message about it has reached the room. */
  doubt(field: OrderedField, userId: string): void {
    this.end(this.log.begin(field, userId, true));
  }

  private end(order: OwnOrder): void {
    order.endedAt = steadyNow();
    order.isDoubtful ||= order.endedAt - order.begunAt > PROMPT_MS && isObeyedAtOnce(order);
    this.lookAfter(LOOK_AFTER_MS, order.userId);
  }

  /** A newcomer may have missed the message, and have read the list before the order was stored. */
  private doubtForNewcomer(): void {
    for (const order of this.log.ownSince(steadyNow() - ARRIVAL_MS).filter(isObeyedAtOnce)) {
      order.isDoubtful = true;
      this.lookAfter(LOOK_AFTER_MS, order.userId);
    }
  }

  private lookAfter(delay: number, userId: string): void {
    this.due.set(userId, steadyNow() + delay);
    if (this.isLooking) return;
    this.isLooking = true;
    void this.lookUntilAgreed().finally(() => (this.isLooking = false));
  }

  private async lookUntilAgreed(): Promise<void> {
    while (this.due.size > 0 && !useRootStore().afterClass) {
      const next = Math.min(...this.due.values());
      // An order that comes meanwhile may be due earlier.
      await new Promise((done) => setTimeout(done, Math.min(next - steadyNow(), LOOK_AFTER_MS)));
      const ids = [...this.due].filter(([, at]) => at <= steadyNow()).map(([id]) => id);
      if (ids.length === 0) continue;
      ids.forEach((id) => this.due.delete(id));
      try {
        await this.look(ids);
      } catch (error) {
        bigClassIpc.consoleLog(error, 'warn');
        for (const id of ids) this.due.set(id, steadyNow() + LOOK_AGAIN_MS);
      }
    }
  }

  private async look(ids: readonly string[]): Promise<void> {
    const askedAt = steadyNow();
    const list = await this.services.courseManage.getUserList();
    const isAboutAll = ids.includes(EVERYBODY);
    if (isAboutAll) await this.compareSwitches(list, askedAt);
    for (const id of isAboutAll ? Object.keys(list.user_data) : ids) await this.compare(id, list, askedAt);
  }

  /** Rights of all students, also of those who enter later. */
  private async compareSwitches(list: UserListAnswer, askedAt: number): Promise<void> {
    if (!usePersonalInfoModule().selfIsStaff) return;
    const { self } = await this.services.user.getEntryInfo();
    for (const field of FIELDS_FOR_ALL) {
      const flag = self[MEMBER_ORDERS[field].forAll.field];
      const messageWith = (said: Flag) => orderToAll(field, said, this.others(field, said, list, askedAt));
      await this.settle(field, undefined, { flag, askedAt }, messageWith);
    }
  }

  /** Students whom a correction to all leaves as they are: each was ordered otherwise, or has muted himself. */
  private others(field: OrderedField, flag: Flag, { user_data: members }: UserListAnswer, askedAt: number) {
    return (
      Object.values(members)
        // Off the podium devices are off, but the pen stays as it is.
        .filter((member) => isStudentMember(member) && (member.on_platform || !isDeviceField(field)))
        .filter((member) => {
          const heard = this.log.latest(field, member);
          const isNews = heard !== undefined && heard.at > askedAt;
          return Boolean(isNews ? heard.flag : member[field]) !== Boolean(flag);
        })
        .map(({ user_id }) => user_id)
    );
  }

  private async compare(userId: string, list: UserListAnswer, askedAt: number): Promise<void> {
    const member = findMember(list.user_data, userId);
    if (!member?.is_online) return;
    for (const field of comparedFields(member)) {
      const stored = { flag: member[field], askedAt };
      await this.settle(field, member, stored, (said) => orderAbout(field, member, said, list));
    }
  }

  /** `stored` is what the server holds. Without a member it is about all students. */
  private async settle(
    field: OrderedField,
    member: MemberRecord | undefined,
    { flag: stored, askedAt }: Stored,
    messageWith: (flag: Flag) => ClassMessage,
  ): Promise<void> {
    const userId = member?.user_id ?? EVERYBODY;
    const heard = this.log.latest(field, member);
    const writes = this.log.ownAbout(field, member);
    const order = writes.find((one) => one.userId === userId);
    // This client is still storing one of them, and looks again afterwards.
    if (writes.some(({ endedAt }) => endedAt === Infinity)) return;
    // Ordered after the list was asked for: only a newer list can know of it.
    if (heard && heard.at > askedAt) {
      this.lookAfter(LOOK_AFTER_MS, userId);
      return;
    }
    const isSame = !heard || Boolean(heard.flag) === Boolean(stored);
    if (isSame && !order?.isDoubtful) return;
    if (isOwnDeviceOff(field, userId) && !stored) {
      this.services.quorvoMsg.sentCustomMsg(messageWith(1));
      return;
    }

    if (heard && !heard.isOwn && !isSame) {
      const age = steadyNow() - heard.at;
      const isOverwritten = writes.some(({ begunAt, endedAt }) => begunAt < heard.at && heard.at <= endedAt);
      if (isOverwritten && isToldFirst(field, !member)) {
        this.services.quorvoMsg.sentCustomMsg(messageWith(heard.flag));
        return;
      }
      // Its sender is still storing it.
      if (age < STORED_MS) {
        this.lookAfter(STORED_MS - age, userId);
        return;
      }
    }
    const isTold = await repeatToRoom(this.services, messageWith(stored), (id) => this.corrections.add(id));
    if (isTold && order) order.isDoubtful = false;
    this.lookAfter(LOOK_AFTER_MS, userId);
  }
}

/** The room hears of the others only once they are stored. */
const isObeyedAtOnce = ({ field, userId }: OwnOrder): boolean => isToldFirst(field, userId === EVERYBODY);

/** Nobody's own camera or microphone goes on by itself. */
function isOwnDeviceOff(field: OrderedField, userId: string): boolean {
  const { getSelfUserId, userInfo } = usePersonalInfoModule();
  return isDeviceField(field) && userId === getSelfUserId && Boolean(userInfo[field]);
}

function comparedFields(member: MemberRecord): readonly OrderedField[] {
  const { selfIsStaff, getSelfUserId } = usePersonalInfoModule();
  return ORDERED_FIELDS.filter((field) => {
    if (isDeviceField(field)) return member.on_platform && (selfIsStaff || member.user_id === getSelfUserId);
    return selfIsStaff;
  });
}

export const agreementOf = onePerClass((services: Services) => new Agreement(services));
