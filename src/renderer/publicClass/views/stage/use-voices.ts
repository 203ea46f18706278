import { computed, onScopeDispose, shallowRef } from 'vue';
import { usePublicClass } from '../../page';
import { ownUserId } from '../../store';

/** Quieter ones are noise. */
const SPEAKING_LEVEL = 20;
/** Levels come five times a second; the frame moves more calmly. */
const REPORTS_A_CHANGE = 5;

/** Who speaks loudest, while several could. */
export function useSpeaker() {
  const levels = shallowRef<ReadonlyMap<string, number>>(new Map());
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
