import { usePersonalInfoModule } from '@classroom/store';
import type { UserVolume } from '@platform/av-engine';

/** Volumes above this count as speaking. */
const QUIET = 40;
/** So many loud reports show the border, so many quiet ones hide it. */
const STEADY_REPORTS = 13;
/** The level moves in steps that can be seen: less work for the page. */
const LEVEL_STEP = 10;

interface Speaking {
  count: number;
  isShowRectangle: boolean;
}

/** Shows on the tiles of the room who is speaking: how loud by an icon, who by a border. */
export class SpeakingIndicators {
  private readonly speaking = new Map<string, Speaking>();

  show(volumes: readonly UserVolume[]): void {
    for (const { userId, volume } of volumes) {
      const id = userId || usePersonalInfoModule().getSelfUserId;
      if (!(volume >= 0)) continue;
      const state = this.speaking.get(id) ?? { count: 0, isShowRectangle: false };
      this.speaking.set(id, countReport(state, volume));
      if (document.hidden) continue;
      showBorder(id, state.isShowRectangle);
      this.showLevel(id, volume);
    }
  }

  /** Only the icon; the microphone test shows its level by it. */
  showLevel(userId: string, volume: number): void {
    const icon = document.getElementById(`${userId}_volume`);
    const level = `${Math.round(volume / LEVEL_STEP) * LEVEL_STEP}%`;
    // The page looks at its styles again after each writing, even of the same value.
    if (icon && icon.style.getPropertyValue('--volume') !== level) icon.style.setProperty('--volume', level);
  }
}

/** Changes the state and gives it back: short noises and short pauses don't make the border flicker. */
export function countReport(state: Speaking, volume: number): Speaking {
  const next = state.count + (volume > QUIET ? 1 : -1);
  if (next > STEADY_REPORTS) state.isShowRectangle = true;
  else if (next <= 0) state.isShowRectangle = false;
  state.count = Math.min(STEADY_REPORTS, Math.max(0, next));
  return state;
}

function showBorder(userId: string, isSpeaking: boolean): void {
  const tile = document.getElementsByClassName(`video-drag-${userId}`)[0];
  if (tile && tile.hasAttribute('data-speaking') !== isSpeaking) {
    tile.toggleAttribute('data-speaking', isSpeaking);
  }
}
