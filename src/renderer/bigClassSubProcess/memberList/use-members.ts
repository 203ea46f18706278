import { refAutoReset } from '@vueuse/core';
import { computed, ref, shallowRef, watch } from 'vue';
import {
  findMember,
  useOperateAuthModule,
  usePersonalInfoModule,
  useStudentModule,
  useUsersModule,
} from '@classroom/store';
import type { Member } from './controls';

/** So long after the last movement of the pointer somebody may still be aiming at a row. */
const AIM_MS = 1000;

/**
 * The listed members: teachers, assistants, students, in each group the own row first, then by name. People come
 * and go all the time, but no row moves under the pointer or while its name is typed; a member who leaves then
 * stays as offline.
 */
export function useMembers() {
  const groups = useOperateAuthModule();
  const self = usePersonalInfoModule();
  const people = useUsersModule();
  const search = ref('');
  const isAiming = refAutoReset(false, AIM_MS);
  const isNaming = ref(false);

  function ownFirst(members: readonly Member[]): string[] {
    const ids = members.map(({ user_id }) => user_id);
    const own = self.getSelfUserId;
    return ids.includes(own) ? [own, ...ids.filter((id) => id !== own)] : ids;
  }
  const presentIds = computed(() => [
    ...ownFirst(groups.getSortedTeacherOnlineList),
    ...ownFirst(groups.getSortedAssistantOnlineList),
    ...ownFirst(groups.getSortedStudentOnlineList),
  ]);
  const present = computed(() => new Set(presentIds.value));

  const listedIds = shallowRef<string[]>([]);
  watch(
    [presentIds, isAiming, isNaming],
    () => {
      const isHeld = isAiming.value || isNaming.value;
      if (!isHeld || listedIds.value.length === 0) listedIds.value = presentIds.value;
    },
    { immediate: true },
  );

  const memberOf = (id: string) => findMember(people.users, id);
  const shownIds = computed(() =>
    search.value
      ? listedIds.value.filter((id) => memberOf(id)?.user_name.includes(search.value))
      : listedIds.value,
  );
  const raisedHands = computed(() => new Set(useStudentModule().handsUpList.map(({ userId }) => userId)));

  return { memberOf, presentIds, present, shownIds, search, isAiming, isNaming, raisedHands };
}
