import { steadyNow } from '@common/steady-time';
import type { Flag, MemberRecord } from '@common/records';
import { bigClassIpc } from '@classroom/bridge';
import { ImCustomMsgKinds as Kinds, type ClassMessage } from '@classroom/constants';
import {
  findMember,
  STORED_MS,
  usePersonalInfoModule,
  useRootStore,
  type UserListAnswer,
} from '@classroom/store';
import { onePerClass } from '../one-per-class';
import { repeatToRoom } from '../services/messages/tell-room';
import type { ServicesRoot } from '../services/services-root';
import {
  EVERYBODY,
  ORDERED_FIELDS,
  LatestOrders,
  type OrderedField,
  type LatestOrder,
} from './latest-orders';
import { storedPlace } from './stored-place';

type Services = Pick<ServicesRoot, 'courseManage' | 'quorvoMsg' | 'user'>;

const KIND_OF = {
  on_platform: Kinds.UPTO_PLATFORM_MSG,
  on_board: Kinds.UPTO_ON_BOARD_MSG,
  is_forbid_camera: Kinds.AUTH_CAMERA_MSG,
  is_forbid_microphone: Kinds.AUTH_MIC_MSG,
  is_forbid_board: Kinds.AUTH_BOARD_MSG,
  is_forbid_words: Kinds.FORBIDDEN_WORD_MSG,
} as const satisfies Record<OrderedField, number>;
const DEVICES: readonly OrderedField[] = ['is_forbid_camera', 'is_forbid_microphone'];
const FOR_ALL = [
  ['is_forbid_microphone', 'global_forbid_microphone'],
  ['is_forbid_board', 'global_forbid_board'],
  ['is_forbid_words', 'global_forbid_words'],
] as const;

/** The others are told first: the room obeys at once. */
const isStoredFirst = (field: OrderedField, userId: string): boolean =>
  userId === EVERYBODY ? field === 'is_forbid_words' : ['on_platform', 'on_board'].includes(field);

/** Orders that follow each other are looked at together. */
const LOOK_AFTER_MS = 2000;
/** Pause after a failed look. */
const LOOK_AGAIN_MS = 5000;
/** A member who entered within this time after an order has heard the order itself. */
const PROMPT_MS = 1000;

/** A member who returns tells the room of it within this time. */
const ARRIVAL_MS = 5000;

interface OwnOrder {
  field: OrderedField;
  userId: string;
  begunAt: number;
  /** Infinity while the server has not answered. */
  endedAt: number;
  /** Some members may have heard another order than the latest, which the server holds. */
  isDoubtful: boolean;
}

interface Stored {
  flag: Flag;
  askedAt: number;
}

/**
 * The client that gives an order makes sure that room and server hold the same afterwards: it reads the members'
 * list, and corrects what the room was told otherwise.
 */
class Agreement {
  private readonly latest: LatestOrders;
  private readonly orders = new Map<string, OwnOrder>();
  /** When to look at each member's orders, by id. */
  private readonly due = new Map<string, number>();
  private readonly corrections = new Set<string>();
  private isLooking = false;

  constructor(private readonly services: Services) {
    this.latest = new LatestOrders(services);
    services.quorvoMsg.on(`getCustomMsg-${Kinds.STUDENT_INFO}`, () => this.doubtForNewcomer());
  }

  /** An own message that only says what the server holds: it needn't be stored. */
  isCorrection = (messageId: string): boolean => this.corrections.has(messageId);

  /** `task` brings an order to the server; those about places also to the room. */
  async during<Result>(
    field: OrderedField,
    userId: string,
    task: () => Promise<Result>,
    isDoubtful = false,
  ): Promise<Result> {
    const order = this.keep({ field, userId, begunAt: steadyNow(), endedAt: Infinity, isDoubtful });
    try {
      return await task();
    } finally {
      order.endedAt = steadyNow();
      const isLate = order.endedAt - order.begunAt > PROMPT_MS && !isStoredFirst(field, userId);
      order.isDoubtful ||= isLate;
      this.lookAfter(LOOK_AFTER_MS, userId);
    }
  }

  /** A message about it may have got out or not. */
  doubt(field: OrderedField, userId: string): void {
    const now = steadyNow();
    this.keep({ field, userId, begunAt: now, endedAt: now, isDoubtful: true });
    this.lookAfter(LOOK_AFTER_MS, userId);
  }

  private keep(order: OwnOrder): OwnOrder {
    this.orders.set(`${order.field} ${order.userId}`, order);
    return order;
  }

  /** A newcomer may have missed the message, and have read the list before the order was stored. */
  private doubtForNewcomer(): void {
    for (const order of this.orders.values()) {
      const { field, userId, begunAt } = order;
      if (steadyNow() - begunAt > ARRIVAL_MS || isStoredFirst(field, userId)) continue;
      order.isDoubtful = true;
      this.lookAfter(LOOK_AFTER_MS, userId);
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
    if (isAboutAll) await this.compareSwitches();
    for (const id of isAboutAll ? Object.keys(list.user_data) : ids) await this.compare(id, list, askedAt);
  }

  /** Rights of all students, also of those who enter later. */
  private async compareSwitches(): Promise<void> {
    if (!usePersonalInfoModule().selfIsStaff) return;
    const askedAt = steadyNow();
    const { self } = await this.services.user.getEntryInfo();
    for (const [field, name] of FOR_ALL) {
      const flag = self[name];
      const heard = this.latest.about(field);
      await this.settle(field, EVERYBODY, { flag, askedAt }, heard, messageToAll(field, flag));
    }
  }

  private async compare(userId: string, list: UserListAnswer, askedAt: number): Promise<void> {
    const member = findMember(list.user_data, userId);
    if (!member?.is_online) return;
    for (const field of comparedFields(member)) {
      const flag = member[field];
      const heard = this.latest.about(field, member);
      await this.settle(field, userId, { flag, askedAt }, heard, messageOf(field, member, list));
    }
  }

  /** `stored` is what the server holds, and `message` tells it. */
  private async settle(
    field: OrderedField,
    userId: string,
    { flag: stored, askedAt }: Stored,
    heard: LatestOrder | undefined,
    message: ClassMessage,
  ): Promise<void> {
    const order = this.orders.get(`${field} ${userId}`);
    const writes = [order, this.orders.get(`${field} ${EVERYBODY}`)].filter((one) => one !== undefined);
    // Its end brings another look.
    if (writes.some(({ endedAt }) => endedAt === Infinity)) return;
    // A slow answer knows nothing of what was ordered since.
    if (heard && heard.at > askedAt) {
      this.lookAfter(LOOK_AFTER_MS, userId);
      return;
    }
    const isSame = !heard || Boolean(heard.flag) === Boolean(stored);
    if (isSame && !order?.isDoubtful) return;
    if (isOwnDeviceOff(field, userId) && !stored) {
      this.services.quorvoMsg.sentCustomMsg(withFlag(message, 1));
      return;
    }

    if (heard && !heard.isOwn && !isSame) {
      const age = steadyNow() - heard.at;
      const isOverwritten = writes.some(({ begunAt, endedAt }) => begunAt < heard.at && heard.at <= endedAt);
      if (isOverwritten && !isStoredFirst(field, userId)) {
        this.services.quorvoMsg.sentCustomMsg(withFlag(message, heard.flag));
        return;
      }
      // Its sender is still storing it.
      if (age < STORED_MS) {
        this.lookAfter(STORED_MS - age, userId);
        return;
      }
    }
    const isTold = await repeatToRoom(this.services, message, (id) => this.corrections.add(id));
    if (isTold && order) order.isDoubtful = false;
    this.lookAfter(LOOK_AFTER_MS, userId);
  }
}

/** Nobody's own camera or microphone goes on by itself. */
function isOwnDeviceOff(field: OrderedField, userId: string): boolean {
  const { getSelfUserId, userInfo } = usePersonalInfoModule();
  return DEVICES.includes(field) && userId === getSelfUserId && Boolean(userInfo[field]);
}

function comparedFields(member: MemberRecord): readonly OrderedField[] {
  const { selfIsStaff, getSelfUserId } = usePersonalInfoModule();
  const devices = member.on_platform ? DEVICES : [];
  if (!selfIsStaff) return member.user_id === getSelfUserId ? devices : [];
  return ORDERED_FIELDS.filter((field) => !DEVICES.includes(field) || devices.includes(field));
}

function messageToAll(field: (typeof FOR_ALL)[number][0], flag: Flag): ClassMessage {
  if (field !== 'is_forbid_words') {
    return { type: KIND_OF[field], data: { all: !flag, stateType: field, flag } } as ClassMessage;
  }
  const { user_id: userId = '', user_name: userName = '' } = usePersonalInfoModule().userInfo;
  const data = { flag: Boolean(flag), userInfo: { userId, userName } };
  return { type: Kinds.FORBIDDEN_WORD_ALL_MSG, data };
}

function messageOf(field: OrderedField, userInfo: MemberRecord, list: UserListAnswer): ClassMessage {
  const { user_id: userId, [field]: flag } = userInfo;
  const data =
    field === 'is_forbid_words'
      ? { userId, stateType: field, flag }
      : field === 'on_board'
        ? { userInfo, flag, onBoardDetail: storedPlace(list, userId) ?? {} }
        : { userInfo, stateType: field, flag };
  return { type: KIND_OF[field], data } as ClassMessage;
}

const withFlag = ({ type, data }: ClassMessage, flag: Flag): ClassMessage =>
  ({ type, data: { ...data, flag, ...('all' in data && { all: !flag }) } }) as ClassMessage;

export const agreementOf = onePerClass((services: Services) => new Agreement(services));
