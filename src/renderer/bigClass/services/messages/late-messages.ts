import { steadyNow } from '@common/steady-time';
import { wait } from '@common/wait';
import {
  exceptedBy,
  FIELDS_SET_BY_PODIUM,
  ImCustomMsgKinds as Kinds,
  isAboutMember,
  MEMBER_ORDERS,
  TOOL_MESSAGES,
} from '@classroom/constants';
import { isStudentMember } from '@classroom/store/members';
import { madeAtOf } from '@common/message-id';
import type { MemberRecord } from '@common/records';
import type { ImMessage } from '@platform/im/contract';

/** Receivers recognise a copy for longer than this, so it can safely be sent until then. */
const KNOWN_COPY_MS = 60_000;
const TRY_AGAIN_MS = 2000;
/** A new message waits no longer for older ones. */
const LONGEST_WAIT_MS = 3000;

/**
 * Orders of these kinds are void once the member has gone onto the podium or left it, since that sets his rights anew:
 * whoever comes up isn't on the board yet, and whoever leaves is on it no more.
 */
const SET_BY_PODIUM: readonly number[] = FIELDS_SET_BY_PODIUM.map((field) => MEMBER_ORDERS[field].kind);
/** Of these only the latest counts, as of those about a member; all others say something of their own. */
const ABOUT_CLASS: readonly number[] = [
  Kinds.AUTH_BOARD_ISMP4,
  Kinds.LESSON_STATE_MSG,
  Kinds.HIDE_VIDEO_AREA_MSG,
  Kinds.CAROUSEL_MSG,
];

const OF_TOOLS = Object.values(TOOL_MESSAGES).map(({ kinds: [kind, ...others], turns }) => ({
  kind,
  others,
  turns,
}));
/** The begin and the end of a share make void what was said of it before, and so do a tool's turns. */
const TURNS = new Map<number, readonly string[]>([
  [Kinds.SCREEN_SHARE_MSG, ['launch', 'quit']],
  ...OF_TOOLS.map(({ kind, turns }) => [kind, turns] as const),
]);
/** Kinds that are another form of one: orders for everybody, and a question before the class. */
const FORM_OF = new Map<number, number>([
  [Kinds.FORBIDDEN_WORD_ALL_MSG, Kinds.FORBIDDEN_WORD_MSG],
  ...OF_TOOLS.flatMap(({ kind, others }) => others.map((other) => [other, kind] as const)),
]);

interface Content {
  type: number;
  data?: object;
  /* An own message has no sender. */
  id?: string;
  userId?: string;
}

function isTurn(type: number, data: object = {}): boolean {
  const { action, actionType = action } = data as { action?: string; actionType?: string };
  return actionType !== undefined && Boolean(TURNS.get(type)?.includes(actionType));
}

/** A message as it takes its place among those of the room. */
export interface Said {
  number: number;
  at: number;
  type: number;
  /** Whom it is about; undefined: all students, or nobody. */
  member?: { userId: string; isStudent: boolean };
  /** Of an order to all students: those who keep what they have. */
  except: readonly string[];
  isTurn: boolean;
  /** Undefined for own messages. */
  sender?: string;
  madeAt: number;
}

export function memberOf({ type, data = {} }: Content): Said['member'] {
  if (!isAboutMember(type)) return undefined;
  const { userInfo, userId = userInfo?.user_id } = data as { userInfo?: MemberRecord; userId?: string };
  return userId === undefined ? undefined : { userId, isStudent: !userInfo || isStudentMember(userInfo) };
}

function replaces(newer: Said, older: Said): boolean {
  const isSetAnew = newer.type === Kinds.UPTO_PLATFORM_MSG && SET_BY_PODIUM.includes(older.type);
  if (!(newer.type === older.type || isSetAnew) || newer.number < older.number) return false;
  const [one, other] = [newer.member, older.member];
  if (one) return one.userId === other?.userId;
  return !other || (other.isStudent && !newer.except.includes(other.userId));
}

function toSaid(message: Content, number: number): Said {
  const type = FORM_OF.get(message.type) ?? message.type;
  return {
    number,
    at: steadyNow(),
    type,
    member: memberOf(message),
    except: exceptedBy(message.data),
    isTurn: isTurn(type, message.data),
    sender: message.userId,
    madeAt: madeAtOf(String(message.id)),
  };
}

/**
 * The log by which one message is judged: whether a later one has made it void before it was sent or heard.
 *
 * Messages that only the gateway took miss the members without a gateway: the IM group gets them as soon as it can be
 * reached, the oldest first. Members who have them already drop the copies.
 */
export class LateMessages {
  private count = 0;
  /** Own ones and others', of the last minute. */
  private orders: Said[] = [];
  private waiting: { said: Said; message: ImMessage }[] = [];
  private sending: Promise<void> | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  /**
   * `send` gives false when the group did not take it. `onHalfHeard` learns of an order to all students that doesn't
   * count for one of them any more: those who have missed it need another.
   */
  constructor(
    private readonly send: (message: ImMessage) => Promise<boolean>,
    private readonly onHalfHeard: (type: number) => void,
  ) {}

  note(message: Content): Said {
    const said = toSaid(message, ++this.count);
    if (said.isTurn || isAboutMember(said.type) || ABOUT_CLASS.includes(said.type)) {
      this.orders = this.orders.filter((older) => isRecent(older) && !replaces(said, older));
      this.orders.push(said);
    }
    return said;
  }

  /** The gateway has told the room only now: what was said while it waited for a connection is older. */
  hear(said: Said): void {
    said.number = ++this.count;
  }

  /** The room has never heard it. */
  takeBack(said: Said): void {
    this.orders = this.orders.filter((one) => one !== said);
  }

  isReplaced = (said: Said): boolean => this.orders.some((newer) => newer !== said && replaces(newer, said));

  /** It was to all students, and one of them has heard otherwise since. */
  private hasExceptions(said: Said): boolean {
    const isException = (newer: Said) =>
      newer.member?.isStudent && replaces(newer, { ...said, member: newer.member });
    return !said.member && this.orders.some(isException);
  }

  /** One channel was slow: on the other a newer order of the same sender has come already. */
  isOvertaken(message: Content): boolean {
    const said = toSaid(message, 0);
    const isLater = ({ sender, madeAt }: Said) => sender === said.sender && madeAt > said.madeAt;
    return this.orders.some((newer) => isRecent(newer) && isLater(newer) && replaces(newer, said));
  }

  /** What somebody else has said otherwise since, of this user or to the class, as far as two clocks can tell. */
  contestedBy(message: Content, userId: string): Said | undefined {
    const said = toSaid(message, this.count + 1);
    const isLater = ({ sender, madeAt }: Said) => sender !== said.sender && madeAt > said.madeAt;
    const concernsHim = ({ member }: Said) => !member || member.userId === userId;
    return this.orders.find(
      (newer) => concernsHim(newer) && isRecent(newer) && isLater(newer) && replaces(said, newer),
    );
  }

  add(said: Said, message: ImMessage): void {
    this.waiting.push({ said, message });
    this.waiting.sort((one, other) => one.said.number - other.said.number);
    void this.flush();
  }

  /** Settles once the way is free for a newer message. */
  async goFirst(): Promise<void> {
    if (this.waiting.length === 0) return;
    await Promise.race([this.flush(), wait(LONGEST_WAIT_MS)]);
  }

  flush(): Promise<void> {
    this.sending ??= Promise.resolve().then(() => this.sendAll());
    return this.sending;
  }

  private async sendAll(): Promise<void> {
    clearTimeout(this.timer);
    try {
      while (this.waiting.length > 0) {
        const oldest = this.waiting[0]!;
        const { said, message } = oldest;
        const isDue = isRecent(said) && !this.isReplaced(said);
        if (isDue && this.hasExceptions(said)) this.onHalfHeard(said.type);
        else if (isDue && !(await this.send(message))) {
          this.timer = setTimeout(() => void this.flush(), TRY_AGAIN_MS);
          return;
        }
        this.waiting = this.waiting.filter((one) => one !== oldest);
      }
    } finally {
      // In one step with the last look, or what is added in between would wait for good.
      this.sending = undefined;
    }
  }
}

const isRecent = ({ at }: Said): boolean => steadyNow() - at < KNOWN_COPY_MS;
