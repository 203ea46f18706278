import { isOwnRoleStaff } from '@common/roles';
import { find } from './find';
import type { World } from './world';

/** Whether somebody teaches at all, if only as a guest: everybody else has little to store and to order. */
export function teaches({ data }: World, unionid: string): boolean {
  if (find(data.people, unionid)?.is_teacher) return true;
  const isStaff = (entry: { unionid: string; role: number }) =>
    entry.unionid === unionid && isOwnRoleStaff(entry.role);
  return (
    Object.values(data.lives).some(({ lecturers }) => lecturers.includes(unionid)) ||
    Object.values(data.lessons).some(({ people }) => people.some(isStaff))
  );
}
