/*
 * Keeps the engine's remote audio in step with the members' records. A computed list of the
 * students who must not be heard feeds a watcher, which mutes whoever joins that list and unmutes
 * whoever leaves it.
 */
import { computed, watch } from 'vue';
import { usePersonalInfoModule, useUsersModule } from '@classroom/store';
import { isStudentMember } from '@classroom/store/members';
import { useClassroom } from '../page';

/** The engine plays all sound that arrives; a student is heard only on the podium, and only unmuted. */
export function useHeardStudents(): void {
  const { quorvoTrtc } = useClassroom().services;
  const users = useUsersModule();
  const self = usePersonalInfoModule();
  const unheard = computed(() =>
    Object.values(users.users)
      .filter((member) => isStudentMember(member) && member.user_id !== self.getSelfUserId)
      .filter(({ on_platform, is_forbid_microphone }) => !on_platform || is_forbid_microphone)
      .map(({ user_id }) => user_id),
  );
  watch(
    unheard,
    (now, before = []) => {
      // Just the differences reach the engine: from [a, b] to [b, c], a is unmuted and c muted.
      // The first run has no earlier list and mutes all.
      const [muted, known] = [new Set(now), new Set(before)];
      for (const userId of known) if (!muted.has(userId)) quorvoTrtc.muteRemoteAudio(userId, false);
      for (const userId of muted) if (!known.has(userId)) quorvoTrtc.muteRemoteAudio(userId, true);
    },
    { immediate: true },
  );
}
