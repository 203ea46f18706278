import type { MemberRecord } from '@common/records';
import { ListedRoles } from '@common/roles';
import { isDeviceField, ORDERED_FIELDS, type DeviceField } from '../../constants';
import { findMember, isAssistantMember, type Members } from '../members';
import type { StoredBoardPlaces } from '../shared/class-global';

/** The members' list of the server. */
export interface UserListAnswer {
  user_data: Members;
  online_user_ids: string[];
  online_teacher_ids: string[];
  platform_user_ids: string[];
  board_user_ids: string[] | Record<string, string>;
  on_board_detail: StoredBoardPlaces;
}

/** Fields that the room hears of before the server's list has them. */
const TOLD = [
  ...ORDERED_FIELDS,
  'platform_order',
  'on_board_mode',
  'reward',
] as const satisfies (keyof MemberRecord)[];

/** After a reload the server may count the own connection as lost, though this client is here. */
function countOneself(answer: UserListAnswer, ownId: string): void {
  const own = findMember(answer.user_data, ownId);
  if (!own) return;
  own.is_online = 1;
  if (own.role !== ListedRoles.TEACHER && !answer.online_user_ids.includes(ownId))
    answer.online_user_ids.push(ownId);
}

interface RecentChanges {
  wasChangedLately(member: MemberRecord, field: string): boolean;
  hasMovedLately(userId: string): boolean;
}

/**
 * The list as this room sees it. The room obeys an order before the server has stored it, so what
 * changed a moment ago counts more than the list: `isDoubtful` when they contradict each other. Whoever has left
 * keeps his places at the server; here they are free until he is back.
 *
 * No list switches an own device on that is off here: that takes a press, an order or a call onto the podium.
 * `keptOff` are those that the list has on.
 */
export function readUserList(
  answer: UserListAnswer,
  known: Members,
  ownId: string,
  { wasChangedLately, hasMovedLately }: RecentChanges,
): UserListAnswer & { isDoubtful: boolean; keptOff: DeviceField[] } {
  let isDoubtful = false;
  const keptOff: DeviceField[] = [];
  countOneself(answer, ownId);
  const { user_data: members, on_board_detail: places = {} } = answer;
  const online = new Set(answer.online_user_ids);
  for (const [id, record] of Object.entries(members)) {
    const before = findMember(known, id);
    if (!before || id === ownId || !hasMovedLately(id)) continue;
    isDoubtful ||= Boolean(record.is_online) !== Boolean(before.is_online);
    record.is_online = before.is_online;
    if (!before.is_online) online.delete(id);
    else if (record.role !== ListedRoles.TEACHER) online.add(id);
  }
  const isFresh = (id: string, field: string) => {
    const before = findMember(known, id);
    return before !== undefined && wasChangedLately(before, field);
  };
  const isHere = (id: string) => online.has(id) || Boolean(findMember(members, id)?.is_online);

  /** The member at this place: by the list, or by an order that it doesn't know yet. */
  function placed(listed: string[], field: 'on_platform' | 'on_board'): string[] {
    const moved = Object.keys(members).filter((id) => isFresh(id, field));
    const up = moved.filter((id) => known[id]![field]);
    return [...new Set([...listed.filter((id) => !moved.includes(id) || up.includes(id)), ...up])].filter(
      isHere,
    );
  }
  const onPodium = placed(answer.platform_user_ids, 'on_platform');
  const onBoard = placed(Object.values(answer.board_user_ids), 'on_board');
  const isAssistant = (id: string) => Boolean(members[id] && isAssistantMember(members[id]));

  const own = findMember(known, ownId);
  const staysOff = (record: MemberRecord, field: string): field is DeviceField =>
    isDeviceField(field) && Boolean(record.on_platform && own?.on_platform && own[field] && !record[field]);

  for (const [id, record] of Object.entries(members)) {
    for (const field of TOLD) {
      if (!isFresh(id, field)) {
        if (id !== ownId || !staysOff(record, field)) continue;
        keptOff.push(field);
      }
      isDoubtful ||= Number(record[field] || 0) !== Number(known[id]![field] || 0);
      Object.assign(record, { [field]: known[id]![field] });
    }
  }
  return {
    ...answer,
    isDoubtful,
    keptOff,
    online_user_ids: [...online],
    // Assistants stand before the students, whoever came first.
    platform_user_ids: [...onPodium.filter(isAssistant), ...onPodium.filter((id) => !isAssistant(id))],
    board_user_ids: onBoard,
    on_board_detail: Object.fromEntries(
      Object.entries(places).filter(([id]) => onBoard.includes(id) && !isFresh(id, 'on_board')),
    ),
  };
}
