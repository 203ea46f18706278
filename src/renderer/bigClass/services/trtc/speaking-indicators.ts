import { useClassGlobalModule, usePersonalInfoModule } from '@classroom/store';
import type { UserVolume } from '@platform/av-engine';

const COLOUR = '#3878FF';
const ICON_PX = { compact: 12, usual: 16 };
const NARROW_ROOM_PX = 1400;
const MOST_TILES_WITH_LARGE_ICONS = 9;
const BORDER_PX = 4;

/** Volumes above this count as speaking. */
const QUIET = 40;
/** So many loud reports show the border, so many quiet ones hide it. */
const STEADY_REPORTS = 13;

/** A capsule on a stand, drawn in a square of this size. */
const GLYPH_SIZE = 1024;
const GLYPH = new Path2D(
  'M512 672a192 192 0 0 0 192-192V256a192 192 0 1 0-384 0v224a192 192 0 0 0 192 192z' +
    'M832 480h-72a248 248 0 0 1-496 0h-72a320 320 0 0 0 284 318v82H352v72h320v-72H548v-82a320 320 0 0 0 284-318z',
);

interface Speaking {
  count: number;
  isShowRectangle: boolean;
}

const byId = (id: string) => document.getElementById(id);

/** Shows on the tiles of the room who is speaking: how loud by an icon, who by a border. */
export class SpeakingIndicators {
  private readonly speaking = new Map<string, Speaking>();

  show(volumes: readonly UserVolume[]): void {
    for (const { userId, volume } of volumes) {
      const id = userId || usePersonalInfoModule().getSelfUserId;
      if (!(volume >= 0)) continue;
      this.drawRectangle(id, volume);
      this.showLevel(id, volume);
    }
  }

  /** Only the icon; the microphone test shows its level by it. */
  showLevel(userId: string, volume: number): void {
    const canvas = byId(`${userId}_volume`);
    if (canvas instanceof HTMLCanvasElement) setVolumeAnimation(canvas, volume, userId);
  }

  private drawRectangle(userId: string, volume: number): void {
    const state = this.speaking.get(userId) ?? { count: 0, isShowRectangle: false };
    this.speaking.set(userId, countReport(state, volume));
    const canvas = byId(`${userId}_volume_border`);
    const tile = tileOf(userId);
    if (!(canvas instanceof HTMLCanvasElement) || !tile) return;
    const isDrawn = state.isShowRectangle && state.count > 0;
    const { offsetWidth: width, offsetHeight: height } = tile;
    // Setting a size clears the canvas, and costs a layer each time.
    const drawn = isDrawn ? `${width}×${height}` : '';
    if (canvas.dataset.border === drawn) return;
    canvas.dataset.border = drawn;
    Object.assign(canvas, { width, height });
    const context = canvas.getContext('2d');
    if (!isDrawn || !context) return;
    Object.assign(context, { strokeStyle: COLOUR, lineWidth: BORDER_PX });
    context.strokeRect(0, 0, width, height);
  }
}

/** Changes the state and gives it back: short noises and short pauses don't make the border flicker. */
export function countReport(state: Speaking, volume: number): Speaking {
  const next = state.count + (volume > QUIET ? 1 : -1);
  if (next > STEADY_REPORTS) state.isShowRectangle = true;
  else if (next < 0) state.isShowRectangle = false;
  state.count = Math.min(STEADY_REPORTS, Math.max(0, next));
  return state;
}

function tileOf(userId: string): HTMLElement | null {
  const tile = document.querySelector<HTMLElement>(`.video-drag-${CSS.escape(userId)}`);
  const isShown = tile && getComputedStyle(tile).display !== 'none';
  return isShown ? tile : byId(`board_${userId}_video`);
}

function iconSize(userId: string): number {
  const { teacherIdsList, onPlatformUserIdList, onBoardDetail } = useClassGlobalModule();
  const tiles = teacherIdsList.length + onPlatformUserIdList.length - Object.keys(onBoardDetail).length;
  const isNarrow = (byId('live-room')?.offsetWidth ?? 0) < NARROW_ROOM_PX;
  const isCompact = isNarrow && tiles > MOST_TILES_WITH_LARGE_ICONS && !(userId in onBoardDetail);
  return isCompact ? ICON_PX.compact : ICON_PX.usual;
}

/** The glyph is visible from its foot up to the volume in percent. */
export function setVolumeAnimation(canvas: HTMLCanvasElement, volume: number, userId: string): void {
  const size = iconSize(userId);
  Object.assign(canvas, { width: size, height: size });
  const context = canvas.getContext('2d');
  if (!context) return;
  context.fillStyle = COLOUR;
  context.scale(size / GLYPH_SIZE, size / GLYPH_SIZE);
  context.fill(GLYPH);
  context.clearRect(0, 0, GLYPH_SIZE, (GLYPH_SIZE * (100 - volume)) / 100);
}
