import { displayAround, type Bounds, type DisplayInfo, type Placement, type Size } from '@common/geometry';
import type { PageName } from '@common/pages';
import type { ShellWindow } from '@platform/shell/contract';
import type { Core } from '../core';
import { endOnScreen, placeOverBigClass, standBelow, standBeside } from './geometry';
import { PAGES } from './page-table';

/** Discussion and members' list are open at a time, and neither covers the other. */
const NEIGHBOURS: Partial<Record<PageName, PageName>> = {
  bigClassInteraction: 'bigClassMemberList',
  bigClassMemberList: 'bigClassInteraction',
};
export const NEIGHBOUR_NAMES = Object.keys(NEIGHBOURS) as PageName[];

/** Less comes from rounding on scaled displays. */
const MOVED_PX = 3;

/** When a display goes, the class and its sub-windows come onto another one in any order. */
const ALL_BACK_MS = 300;

const isOverClass = ({ boundsFollowBigClass }: Placement): boolean => boundsFollowBigClass !== false;

function usualSize(page: PageName): Size {
  const { width = 0, height = 0 } = PAGES[page].windowConfig;
  return { width, height };
}

/**
 * Where windows go that pages place. A page knows only the screen that its window is on, and counts from that one's
 * corner: every place that a page asks for comes through here on its way to the desktop.
 */
export class WindowPlaces {
  /** Where sub-windows were put last, and why there. */
  private readonly places = new Map<PageName, { placement: Placement; bounds: Bounds }>();
  /** Their display has gone, and they have no new place yet. */
  private readonly lost = new Set<PageName>();
  private allBack: NodeJS.Timeout | undefined;
  /** One after another: two neighbours that step aside at the same moment meet again. */
  private steps: Promise<void> = Promise.resolve();

  constructor(
    private readonly core: Core,
    private readonly get: (page: PageName) => ShellWindow | undefined,
  ) {}

  private displayOf(bounds: Bounds, otherwise = this.core.shell.primaryDisplay()): DisplayInfo {
    return displayAround(this.core.shell.displays(), bounds) ?? otherwise;
  }

  private onDesktop<Place extends Partial<Bounds>>(place: Place, { bounds: { x, y } }: DisplayInfo): Place {
    const moved = { ...place };
    if (moved.x !== undefined) moved.x += x;
    if (moved.y !== undefined) moved.y += y;
    return moved;
  }

  /** A page places the window that it is in. */
  async placeOwn(page: PageName, bounds: Partial<Bounds>): Promise<void> {
    const window = this.get(page);
    await window?.setBounds(this.onDesktop(bounds, this.displayOf(window.getBounds())));
  }

  /** In the middle of the class: on its display, which the new page measures. */
  firstPlace(page: PageName, room: ShellWindow): Pick<Partial<Bounds>, 'x' | 'y'> {
    const { x, y } = placeOverBigClass({}, usualSize(page), room.getContentBounds());
    return { x, y };
  }

  /** The class may have moved to another display since; a hidden sub-window measures the screen there. */
  async followClass(page: PageName): Promise<void> {
    const [window, room] = [this.get(page), this.get('bigClass')];
    if (!window || !room || window.isVisible()) return;
    const isBeside = this.displayOf(window.getBounds()).id === this.displayOf(room.getBounds()).id;
    if (!isBeside) await this.placeSubWindow(page);
  }

  async placeSubWindow(page: PageName, placement: Placement = {}): Promise<void> {
    const room = this.get('bigClass');
    const window = this.get(page);
    if (!room || !window) return;
    // In a share its bar measures the screen.
    const bar = isOverClass(placement) ? undefined : this.get('bigClassScreenShareStatusBar');
    const display = this.displayOf((bar ?? room).getBounds());
    const wanted = isOverClass(placement) ? placement : this.onDesktop(placement, display);
    const placed = {
      ...window.getBounds(),
      ...placeOverBigClass(wanted, usualSize(page), room.getContentBounds()),
    };
    // The middle of one that is too high for its display lies below it.
    const { workArea } = this.displayOf(placed, display);
    let bounds = endOnScreen(placed, workArea);
    const beside = NEIGHBOURS[page];
    if (beside) {
      // Measured from the screen: the class is a strip of faces at its edge.
      if (!isOverClass(placement) && room.isVisible()) {
        bounds = standBelow(bounds, room.getBounds(), workArea);
      }
      const neighbour = this.lost.has(beside) ? undefined : this.get(beside);
      if (neighbour?.isVisible()) bounds = standBeside(bounds, neighbour.getBounds(), workArea);
    }
    this.places.set(page, { placement, bounds });
    await window.setBounds(bounds);
  }

  /**
   * The faces of a share have another size, or a neighbour has gone: windows that nobody has moved since take the
   * place that they would get now.
   */
  async placeAgain(): Promise<void> {
    this.steps = this.steps.catch(() => {}).then(() => this.stepAside());
    await this.steps;
  }

  private async stepAside(): Promise<void> {
    for (const page of NEIGHBOUR_NAMES) {
      const window = this.get(page);
      const place = this.places.get(page);
      if (!window?.isVisible() || !place) continue;
      const { x, y } = window.getBounds();
      const isThere = Math.hypot(x - place.bounds.x, y - place.bounds.y) < MOVED_PX;
      if (isThere) await this.placeSubWindow(page, place.placement);
    }
  }

  /** Its display has gone, and the shell has moved it onto another one: it goes where it would open there. */
  broughtBack(page: PageName): void {
    if (page in NEIGHBOURS) this.lost.add(page);
    clearTimeout(this.allBack);
    this.allBack = setTimeout(() => this.core.follow(this.placeLost()), ALL_BACK_MS);
  }

  private async placeLost(): Promise<void> {
    for (const page of NEIGHBOUR_NAMES.filter((name) => this.lost.has(name))) {
      this.lost.delete(page);
      const placement = this.places.get(page)?.placement ?? {};
      const window = this.get(page);
      if (!window) continue;
      // Measured at the edge of a screen that can have been wider.
      const edge = this.displayOf(window.getBounds()).bounds.width - usualSize(page).width;
      await this.placeSubWindow(page, isOverClass(placement) ? placement : { ...placement, x: edge });
    }
  }
}
