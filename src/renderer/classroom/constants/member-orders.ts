import type { Flag, MemberRecord } from '@common/records';
import { listOf } from '@common/wire-numbers';
import { ImCustomMsgKinds as Kinds, type ImCustomMsgKind } from '@common/class-message-kinds';

interface MemberOrder {
  /** Of the message that tells the room. */
  kind: ImCustomMsgKind;
  /** The room is told first and obeys at once; without it the server is asked first. */
  isToldFirst?: true;
  /** A camera or microphone: it never goes on without a press. */
  isDevice?: true;
  /** The same for all students, also for those who come later. `field`: where the class keeps it. */
  forAll?: {
    kind: ImCustomMsgKind;
    field: 'global_forbid_microphone' | 'global_forbid_board' | 'global_forbid_words';
    isToldFirst?: true;
  };
  /** What a place on the podium makes of it, and the loss of the place; `as told`: the order's record says it. */
  podium?: { on?: Flag | 'as told'; off: Flag };
}

/**
 * What is ordered about a member, by the field of his record. The podium first: the others depend on it. The pen stays
 * as it is off the podium, where nobody can use it, so that he has it again when he is back.
 */
export const MEMBER_ORDERS = {
  on_platform: { kind: Kinds.UPTO_PLATFORM_MSG, podium: { on: 1, off: 0 } },
  on_board: { kind: Kinds.UPTO_ON_BOARD_MSG, podium: { off: 0 } },
  is_forbid_camera: {
    kind: Kinds.AUTH_CAMERA_MSG,
    isToldFirst: true,
    isDevice: true,
    podium: { on: 0, off: 1 },
  },
  is_forbid_microphone: {
    kind: Kinds.AUTH_MIC_MSG,
    isToldFirst: true,
    isDevice: true,
    forAll: { kind: Kinds.AUTH_MIC_MSG, field: 'global_forbid_microphone', isToldFirst: true },
    podium: { on: 'as told', off: 1 },
  },
  is_forbid_board: {
    kind: Kinds.AUTH_BOARD_MSG,
    isToldFirst: true,
    forAll: { kind: Kinds.AUTH_BOARD_MSG, field: 'global_forbid_board', isToldFirst: true },
  },
  is_forbid_words: {
    kind: Kinds.FORBIDDEN_WORD_MSG,
    isToldFirst: true,
    forAll: { kind: Kinds.FORBIDDEN_WORD_ALL_MSG, field: 'global_forbid_words' },
  },
} as const satisfies Partial<Record<keyof MemberRecord, MemberOrder>>;

type Orders = typeof MEMBER_ORDERS;
export type OrderedField = keyof Orders;
export type OrderKind = Orders[OrderedField]['kind'];
export type OrderedFlags = Partial<Record<OrderedField, Flag>>;

/** The fields whose rows have this column. */
type FieldsWith<Column extends keyof MemberOrder> = {
  [Field in OrderedField]: Column extends keyof Orders[Field] ? Field : never;
}[OrderedField];
const fieldsWith = <Column extends keyof MemberOrder>(column: Column) =>
  ORDERED_FIELDS.filter((field) => column in MEMBER_ORDERS[field]) as FieldsWith<Column>[];

export const ORDERED_FIELDS = Object.keys(MEMBER_ORDERS) as OrderedField[];
export type FieldForAll = FieldsWith<'forAll'>;
export const FIELDS_FOR_ALL = fieldsWith('forAll');
export const FIELDS_SET_BY_PODIUM = fieldsWith('podium');

export type DeviceField = FieldsWith<'isDevice'>;
export const isDeviceField = (field: string): field is DeviceField =>
  (fieldsWith('isDevice') as string[]).includes(field);

export function isToldFirst(field: OrderedField, isToAll: boolean): boolean {
  const order: MemberOrder = MEMBER_ORDERS[field];
  return Boolean((isToAll ? order.forAll : order)?.isToldFirst);
}

/** Students for whom an order to all does not count. */
export const exceptedBy = (data: object = {}): string[] => listOf((data as { except?: string[] }).except);

export const isAboutMember = (kind: number): boolean =>
  Object.values(MEMBER_ORDERS).some((order) => order.kind === kind);

/** Whoever is silenced in the discussion hears of it by messages of their own form. */
export type RightField = Exclude<FieldsWith<'isToldFirst'>, 'is_forbid_words'>;
export type RightForAll = Extract<RightField, FieldsWith<'forAll'>>;
export type RightKind = Orders[RightField]['kind'];
export const RIGHTS = fieldsWith('isToldFirst').filter(
  (field) => field !== 'is_forbid_words',
) as RightField[];
export const RIGHTS_FOR_ALL = RIGHTS.filter((field) => 'forAll' in MEMBER_ORDERS[field]) as RightForAll[];

type ClassField = (typeof MEMBER_ORDERS)[RightForAll]['forAll']['field'];
/** Of a record with them: what is forbidden to all students. */
export const rightsForAll = (record: Readonly<Record<ClassField, Flag>>) =>
  Object.fromEntries(
    RIGHTS_FOR_ALL.map((right) => MEMBER_ORDERS[right].forAll).map(({ field }) => [field, record[field]]),
  ) as Record<ClassField, Flag>;

/** What a member's record says once he has come onto the podium or left it. `told`: his record in that order. */
export function setByPodium(isOn: boolean, told?: Readonly<OrderedFlags>): OrderedFlags {
  const changes = FIELDS_SET_BY_PODIUM.map((field) => {
    const { on, off }: NonNullable<MemberOrder['podium']> = MEMBER_ORDERS[field].podium;
    const flag = isOn ? on : off;
    return [field, flag === 'as told' ? told && (told[field] ? 1 : 0) : flag] as const;
  });
  return Object.fromEntries(changes.filter(([, flag]) => flag !== undefined));
}
