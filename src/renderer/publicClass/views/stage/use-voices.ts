import { refAutoReset } from '@vueuse/core';
import { computed, onScopeDispose } from 'vue';
import { usePublicClass } from '../../page';
import { isOwn, ownUserId } from '../../store';

/** Quieter ones are noise. */
const SPEAKING_LEVEL = 20;
/** Levels come five times a second; the frame moves more calmly. */
const REPORTS_A_CHANGE = 5;
/** Older levels count as silence: reports stop when this teacher has left a live that goes on. */
const CHANGE_PATIENCE_MS = 2500;

/** Steps of the level that can be seen. */
const LEVEL_STEP = 10;
/** The end of a sound isn't reported: after this long without a new level it is over. */
const REPORT_PATIENCE_MS = 600;

/** How loud somebody is, from 0 to 100. */
export function useVoiceLevel(userId: string) {
  const level = refAutoReset(0, REPORT_PATIENCE_MS);
  const name = isOwn(userId) ? '' : userId;
  onScopeDispose(
    usePublicClass().services.quorvoTrtc.on('volumes', (now) => {
      level.value = Math.round((now.get(name) ?? 0) / LEVEL_STEP) * LEVEL_STEP;
    }),
  );
  return computed(() => level.value);
}

/** The loudest speaker, while several members can speak. */
export function useSpeaker() {
  const levels = refAutoReset<ReadonlyMap<string, number>>(new Map(), CHANGE_PATIENCE_MS);
  let reports = 0;
  onScopeDispose(
    usePublicClass().services.quorvoTrtc.on('volumes', (now) => {
      if (reports++ % REPORTS_A_CHANGE === 0) levels.value = now;
    }),
  );
  return computed(() => {
    if (levels.value.size < 2) return undefined;
    const [userId, level] = [...levels.value].reduce((one, other) => (other[1] > one[1] ? other : one));
    return level > SPEAKING_LEVEL ? userId || ownUserId() : undefined;
  });
}
