import type { Flag } from '@common/records';
import { SECOND } from './clock';
import type { Member, Right } from './room-model';

/** After a break, messages that a member sent while he had the right arrive up to this time later. */
const LATE_MS = 15 * SECOND;

export function changeRight(member: Member, right: Right, value: Flag, now: number): void {
  if (value && !member[right]) (member.forbidden_at ??= {})[right] = now;
  member[right] = value;
}

export const hadRightUntilNow = (member: Member, right: Right, now: number): boolean =>
  !member[right] || now - (member.forbidden_at?.[right] ?? -Infinity) < LATE_MS;
