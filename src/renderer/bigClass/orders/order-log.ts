import { steadyNow } from '@common/steady-time';
import type { Flag, MemberRecord } from '@common/records';
import { ImCustomMsgKinds as Kinds, type OrderedField } from '@classroom/constants';
import { isStudentMember } from '@classroom/store/members';
import type { ServicesRoot } from '../services/services-root';
import { changesBy, EVERYBODY, isInPlace, ORDER_KINDS, type OrderMessage } from './order-messages';

/** The latest message about a member's place or right, by any sender. */
interface ToldOrder {
  flag: Flag;
  at: number;
  /** Counts up: when a connection is back, orders that have waited for it come in the same moment. */
  number: number;
  isOwn: boolean;
}

/** An order that this client brings to the server. */
export interface OwnOrder {
  field: OrderedField;
  userId: string;
  begunAt: number;
  /** Infinity while the server has not answered. */
  endedAt: number;
  /** Some members may have heard another order than the latest, which the server holds. */
  isDoubtful: boolean;
}

const keyOf = (field: OrderedField, userId: string) => `${field} ${userId}`;

/** The one about this member, and the one to all students if he is one of them; without a member that alone. */
function ordersAbout<Order>(orders: Map<string, Order>, field: OrderedField, member?: MemberRecord): Order[] {
  const ids = member ? [member.user_id, ...(isStudentMember(member) ? [EVERYBODY] : [])] : [EVERYBODY];
  return ids.map((id) => orders.get(keyOf(field, id))).filter((order) => order !== undefined);
}

/**
 * What was ordered last about each member's places and rights. This log alone answers what the room believes, who has
 * said so, and whether this client's own orders have reached the server: `agreement.ts` compares the server with it.
 */
export class OrderLog {
  private readonly told = new Map<string, ToldOrder>();
  private readonly own = new Map<string, OwnOrder>();
  private count = 0;

  constructor({ quorvoMsg }: Pick<ServicesRoot, 'quorvoMsg'>) {
    for (const kind of ORDER_KINDS) {
      // Without a sender it is what this client alone was told by the server.
      quorvoMsg.on(`getCustomMsg-${kind}`, (message) => message.userId && this.note(message, false));
      quorvoMsg.on(`sendCustomSuccess-${kind}`, (message) => this.note(message, true));
    }
  }

  private note(message: OrderMessage, isOwn: boolean): void {
    const number = ++this.count;
    const { type, data } = message;
    for (const [userId, changes] of changesBy(message)) {
      const isCopy = !isOwn && type === Kinds.UPTO_PLATFORM_MSG && isInPlace(userId, data.flag);
      for (const [field, flag] of Object.entries(changes)) {
        if (isCopy && field !== 'on_platform') continue;
        this.told.set(keyOf(field as OrderedField, userId), { flag, at: steadyNow(), number, isOwn });
      }
    }
  }

  /** Undefined: nothing was said, so that everybody knows it from the members' list. */
  latest(field: OrderedField, member?: MemberRecord): ToldOrder | undefined {
    return ordersAbout(this.told, field, member).sort((one, other) => other.number - one.number)[0];
  }

  begin(field: OrderedField, userId: string, isDoubtful: boolean): OwnOrder {
    const order = { field, userId, begunAt: steadyNow(), endedAt: Infinity, isDoubtful };
    this.own.set(keyOf(field, userId), order);
    return order;
  }

  ownAbout = (field: OrderedField, member?: MemberRecord): OwnOrder[] => ordersAbout(this.own, field, member);

  ownSince = (time: number): OwnOrder[] => [...this.own.values()].filter(({ begunAt }) => begunAt >= time);
}
