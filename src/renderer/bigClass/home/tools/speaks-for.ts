import { usePersonalInfoModule, useUsersModule } from '@classroom/store';
import { findMember } from '@classroom/store/members';

/**
 * Whether this client has to tell the room of a tool that it has from the server. Its opener does so, also when he has
 * reloaded the page before anybody heard of it; once he has left, whoever teaches.
 */
export function speaksFor(openerId: string): boolean {
  const self = usePersonalInfoModule();
  const isOpenerHere = findMember(useUsersModule().users, openerId)?.is_online;
  return self.selfIsStaff && (openerId === self.getSelfUserId || !isOpenerHere);
}
