import { madeAtOf } from '@common/message-id';
import type { Flag, MemberRecord } from '@common/records';
import { steadyNow } from '@common/steady-time';
import {
  exceptedBy,
  ImCustomMsgKinds as Kinds,
  isDeviceField,
  MEMBER_ORDERS,
  ORDERED_FIELDS,
  setByPodium,
  type ClassMessage,
  type FieldForAll,
  type OrderedField,
  type OrderedFlags,
  type OrderKind,
  type RightKind,
} from '@classroom/constants';
import {
  findMember,
  useClassGlobalModule,
  usePersonalInfoModule,
  useUsersModule,
  type UserListAnswer,
} from '@classroom/store';
import { storedPlace } from './stored-place';

/** Of a message, from its making on. */
const LONGEST_WAY_MS = 2000;
/** Instead of a member's id: all students, also those who come later. */
export const EVERYBODY = '';

const FOR_SEVERAL = [Kinds.BATCH_ON_BOARD_MSG, Kinds.FORBIDDEN_WORD_ALL_MSG] as const;
export const ORDER_KINDS = [...ORDERED_FIELDS.map((field) => MEMBER_ORDERS[field].kind), ...FOR_SEVERAL];
export type OrderMessage = Extract<ClassMessage, { type: OrderKind | (typeof FOR_SEVERAL)[number] }>;
export type RightMessage = Extract<ClassMessage, { type: RightKind }>;

/** To all students a message says who has the right, to one of them what is forbidden. */
export const flagOf = ({ all, flag }: { all?: boolean; flag: Flag }): Flag =>
  (all === undefined ? flag : !all) ? 1 : 0;

/** Whether the user switches an own device off: that needs nobody's leave, and holds though nobody hears of it. */
export function turnsOwnOff(data: object): boolean {
  const {
    stateType = '',
    userInfo,
    flag,
  } = data as { stateType?: string; userInfo?: MemberRecord; flag?: Flag };
  return (
    isDeviceField(stateType) && Boolean(flag) && userInfo?.user_id === usePersonalInfoModule().getSelfUserId
  );
}

/**
 * Whether he stands on the podium, or off it, already. An order that says so is a copy that comes late, or is meant for
 * others: he keeps the rights that he was given since.
 */
export function isInPlace(userId: string, flag: unknown): boolean {
  const self = usePersonalInfoModule();
  const records = [findMember(useUsersModule().users, userId)];
  if (userId === self.getSelfUserId) records.push(self.userInfo as MemberRecord);
  const isListed = useClassGlobalModule().onPlatformUserIdList.includes(userId);
  return [isListed, ...records.map((one) => Boolean(one?.on_platform))].every((is) => is === Boolean(flag));
}

/** It has gone out so late that receivers may have dropped it: a newer one has reached them before. */
export const wasLate = (messageId: string): boolean =>
  steadyNow() - madeAtOf(messageId) * 1000 > LONGEST_WAY_MS;

/** What a message makes of the members' records, by id. */
export function changesBy({ type, data }: OrderMessage): [userId: string, OrderedFlags][] {
  if (type === Kinds.BATCH_ON_BOARD_MSG) {
    return data.userList.map(({ user_id }) => [user_id, { on_board: data.flag }]);
  }
  if (type === Kinds.FORBIDDEN_WORD_ALL_MSG) return [[EVERYBODY, { is_forbid_words: data.flag ? 1 : 0 }]];
  if (type === Kinds.FORBIDDEN_WORD_MSG) return [[data.userId, { is_forbid_words: data.flag }]];
  if (type === Kinds.UPTO_PLATFORM_MSG) {
    return [[data.userInfo.user_id, setByPodium(Boolean(data.flag), data.userInfo)]];
  }
  const field = ORDERED_FIELDS.find((one) => MEMBER_ORDERS[one].kind === type)!;
  const flag = flagOf(data);
  const others = exceptedBy(data).map((id): [string, OrderedFlags] => [id, { [field]: flag ? 0 : 1 }]);
  return [['all' in data ? EVERYBODY : data.userInfo.user_id, { [field]: flag }], ...others];
}

/** `list` knows where his video stands. */
export function orderAbout(
  field: OrderedField,
  member: MemberRecord,
  flag: Flag,
  list: UserListAnswer,
): ClassMessage {
  const { user_id: userId } = member;
  const userInfo = { ...member, [field]: flag };
  const { kind: type } = MEMBER_ORDERS[field];
  if (type === Kinds.FORBIDDEN_WORD_MSG)
    return { type, data: { userId, stateType: 'is_forbid_words', flag } };
  if (type === Kinds.UPTO_ON_BOARD_MSG) {
    return { type, data: { userInfo, flag, onBoardDetail: storedPlace(list, userId) ?? {} } };
  }
  return { type, data: { userInfo, stateType: field, flag } } as ClassMessage;
}

export function orderToAll(field: FieldForAll, flag: Flag, except: readonly string[]): ClassMessage {
  const { kind: type } = MEMBER_ORDERS[field].forAll;
  if (type !== Kinds.FORBIDDEN_WORD_ALL_MSG) {
    return { type, data: { all: !flag, stateType: field, flag, except } } as ClassMessage;
  }
  const { user_id: userId = '', user_name: userName = '' } = usePersonalInfoModule().userInfo;
  return { type, data: { flag: Boolean(flag), userInfo: { userId, userName } } };
}
