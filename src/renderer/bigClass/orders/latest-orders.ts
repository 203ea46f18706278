import { steadyNow } from '@common/steady-time';
import type { Flag, MemberRecord } from '@common/records';
import { ImCustomMsgKinds as Kinds, type ClassMessage } from '@classroom/constants';
import { isStudentMember } from '@classroom/store/members';
import type { ServicesRoot } from '../services/services-root';

/** The fields of a member that orders change. The podium first: rights depend on it. */
export const ORDERED_FIELDS = [
  'on_platform',
  'on_board',
  'is_forbid_camera',
  'is_forbid_microphone',
  'is_forbid_board',
  'is_forbid_words',
] as const satisfies (keyof MemberRecord)[];
export type OrderedField = (typeof ORDERED_FIELDS)[number];
type Changes = Partial<Record<OrderedField, Flag>>;

const KINDS = [
  Kinds.UPTO_PLATFORM_MSG,
  Kinds.UPTO_ON_BOARD_MSG,
  Kinds.BATCH_ON_BOARD_MSG,
  Kinds.AUTH_CAMERA_MSG,
  Kinds.AUTH_MIC_MSG,
  Kinds.AUTH_BOARD_MSG,
  Kinds.FORBIDDEN_WORD_MSG,
  Kinds.FORBIDDEN_WORD_ALL_MSG,
] as const;
type Order = Extract<ClassMessage, { type: (typeof KINDS)[number] }>;

export const EVERYBODY = '';

export interface LatestOrder {
  flag: Flag;
  at: number;
  /** Counts up: when a connection is back, orders that have waited for it come in the same moment. */
  number: number;
  isOwn: boolean;
}

const onPodium = (flag: Flag, { is_forbid_microphone }: Readonly<MemberRecord>): Changes =>
  flag
    ? { on_platform: 1, is_forbid_camera: 0, is_forbid_microphone: is_forbid_microphone ? 1 : 0 }
    : { on_platform: 0, is_forbid_camera: 1, is_forbid_microphone: 1, on_board: 0 };

/** By member; `EVERYBODY`: all students. */
function changesOf({ type, data }: Order): [userId: string, Changes][] {
  if (type === Kinds.FORBIDDEN_WORD_ALL_MSG) return [[EVERYBODY, { is_forbid_words: data.flag ? 1 : 0 }]];
  if (type === Kinds.BATCH_ON_BOARD_MSG) {
    return data.userList.map(({ user_id }) => [user_id, { on_board: data.flag }]);
  }
  if (type === Kinds.FORBIDDEN_WORD_MSG) return [[data.userId, { is_forbid_words: data.flag }]];
  const flag = data.flag ? 1 : 0;
  if (type === Kinds.AUTH_MIC_MSG || type === Kinds.AUTH_BOARD_MSG) {
    const field = type === Kinds.AUTH_MIC_MSG ? 'is_forbid_microphone' : 'is_forbid_board';
    return data.userInfo
      ? [[data.userInfo.user_id, { [field]: flag }]]
      : [[EVERYBODY, { [field]: data.all ? 0 : 1 }]];
  }
  const { user_id: userId } = data.userInfo;
  if (type === Kinds.UPTO_PLATFORM_MSG) return [[userId, onPodium(flag, data.userInfo)]];
  return [[userId, type === Kinds.AUTH_CAMERA_MSG ? { is_forbid_camera: flag } : { on_board: flag }]];
}

/** The latest message about each member's places and rights, by any sender. */
export class LatestOrders {
  private readonly orders = new Map<string, LatestOrder>();
  private count = 0;

  constructor({ quorvoMsg }: Pick<ServicesRoot, 'quorvoMsg'>) {
    for (const kind of KINDS) {
      // Without a sender it is what this client alone was told by the server.
      quorvoMsg.on(`getCustomMsg-${kind}`, (message) => message.userId && this.note(message as Order, false));
      quorvoMsg.on(`sendCustomSuccess-${kind}`, (message) => this.note(message as Order, true));
    }
  }

  private note(order: Order, isOwn: boolean): void {
    const number = ++this.count;
    for (const [userId, changes] of changesOf(order)) {
      for (const [field, flag] of Object.entries(changes)) {
        this.orders.set(`${field} ${userId}`, { flag, at: steadyNow(), number, isOwn });
      }
    }
  }

  /** Undefined: nothing was said, so that everybody knows it from the members' list. */
  about(field: OrderedField, member?: MemberRecord): LatestOrder | undefined {
    const toAll = this.orders.get(`${field} ${EVERYBODY}`);
    if (!member) return toAll;
    const own = this.orders.get(`${field} ${member.user_id}`);
    const isMeant = toAll && isStudentMember(member) && toAll.number > (own?.number ?? 0);
    return isMeant ? toAll : own;
  }
}
