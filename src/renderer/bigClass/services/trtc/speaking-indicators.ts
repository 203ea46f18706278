import { usePersonalInfoModule } from '@classroom/store';
import type { UserVolume } from '@platform/av-engine';

/** Volumes above this count as speaking. */
const QUIET = 40;
/** So many loud reports show the border, so many quiet ones hide it. */
const STEADY_REPORTS = 13;
/** The level moves in steps that can be seen: less work for the page. */
const LEVEL_STEP = 10;
/** Without a report for so long nobody's sound is on. */
const REPORT_PATIENCE_MS = 300;

interface Speaking {
  count: number;
  isShowRectangle: boolean;
}

/** Shows on the tiles of the room who is speaking: how loud by an icon, who by a border. */
export class SpeakingIndicators {
  /** Members who were loud lately, by their ids. */
  private readonly speaking = new Map<string, Speaking>();
  private nextReport: ReturnType<typeof setTimeout> | undefined;

  /** Members who have left or switched off their microphone are not reported, and count as silent. */
  show(volumes: readonly UserVolume[]): void {
    clearTimeout(this.nextReport);
    const ownId = usePersonalInfoModule().getSelfUserId;
    const heard = new Map(volumes.map(({ userId, volume }) => [userId || ownId, volume]));
    for (const id of new Set([...this.speaking.keys(), ...heard.keys()])) {
      this.showMember(id, heard.get(id) ?? 0);
    }
    if (this.speaking.size > 0) this.nextReport = setTimeout(() => this.show([]), REPORT_PATIENCE_MS);
  }

  private showMember(userId: string, volume: number): void {
    if (!(volume >= 0)) return;
    const state = countReport(this.speaking.get(userId) ?? { count: 0, isShowRectangle: false }, volume);
    if (state.count > 0) this.speaking.set(userId, state);
    else this.speaking.delete(userId);
    showBorder(userId, state.isShowRectangle);
    this.showLevel(userId, volume);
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
