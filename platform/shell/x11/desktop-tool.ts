/*
 * Catches a newly created window of another program by its title and keeps it off the screen until
 * `show`, all over one X connection. `openX11Tool` connects and checks for a window manager;
 * `catchWindow` watches for new windows, and `hold` puts the match into a hidden window that all
 * held ones share. While a window is not shown, its state changes gather in a set that `show`
 * writes as one property; once it is shown they go to the window manager as messages. `hide` reads
 * the states back before it unmaps, so that the next `show` can restore them.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Size } from '@common/geometry';
import type { DesktopTool, ToolWindow } from '../desktop-tool';
import { XConnection } from './connection';

/** A busy machine takes its time, and a window that is missed stands in the user's way. */
const CATCH_LIMIT_MS = 3000;
const CATCH_CHECK_MS = 2;
const HOLD_LIMIT_MS = 20_000;
const HOLD_CHECK_MS = 100;
/** X numbers its predefined types. */
const ATOM = 4;
const CARDINAL = 6;
const WINDOW = 33;
const SIZE_HINTS = 41;
/** Parts of the size hints that count; without a place the manager would choose one at each show. */
const HAS_PLACE = 5;
const HAS_LEAST_SIZE = 16;
const HAS_MOST_SIZE = 32;
const HAS_GRAVITY = 512;
const STATIC_GRAVITY = 10;
const ALL_WORKSPACES = 0xffffffff;
const NO_SIZE: Size = { width: 0, height: 0 };

/** Undefined without an X server. */
export async function openX11Tool(): Promise<DesktopTool | undefined> {
  const connection = await XConnection.open();
  if (!connection) return undefined;
  // A window manager that follows the desktop conventions sets this property on the root window.
  // Without it there is taken to be no manager, and held windows are not watched.
  const manager = await connection.getProperty(connection.root, '_NET_SUPPORTING_WM_CHECK');
  return new X11Tool(connection, manager.length > 0);
}

class X11Tool implements DesktopTool {
  private readonly hiddenPlace: number;

  constructor(
    private readonly connection: XConnection,
    private readonly hasManager: boolean,
  ) {
    // Made once for each tool: the connection gives this window a fixed id, so a second call would
    // ask for the same one.
    this.hiddenPlace = connection.makeHiddenWindow();
  }

  /**
   * Sees only windows created after it has subscribed, and gives undefined when none has the title
   * in its name in time. Calls must not overlap, as the connection keeps a single listener.
   */
  async catchWindow(title: string, opened: Promise<unknown>): Promise<ToolWindow | undefined> {
    const { connection } = this;
    const made: number[] = [];
    connection.watchNewWindows((window) => made.push(window));
    let limit = Infinity;
    const beginLimit = () => (limit = performance.now() + CATCH_LIMIT_MS);
    // The time counts from when `opened` settles, by success or failure; until then the limit is
    // Infinity, so a slow start uses up none of the 3000 ms.
    opened.then(beginLimit, beginLimit);
    try {
      while (performance.now() < limit) {
        // Each pass asks all the windows again, since a window can get its name after its
        // creation.
        for (const id of made) {
          const name = await connection.getProperty(id, '_NET_WM_NAME');
          if (name.includes(title)) return await this.hold(id);
        }
        await wait(CATCH_CHECK_MS);
      }
      return undefined;
    } finally {
      connection.watchNewWindows(undefined);
    }
  }

  /** Reparents a new window into a hidden one, so that the window manager does not map it before `show`. */
  private async hold(id: number): Promise<ToolWindow> {
    const { connection, hiddenPlace } = this;
    // With the root as parent, no window manager has framed the window yet. Otherwise it is
    // unmapped where it is and gets no holder, so `stayHeld` ends at once and `show` skips the
    // reparenting.
    const isInTime = (await connection.parentOf(id)) === connection.root;
    if (isInTime) await connection.moveInto(hiddenPlace, id);
    else connection.unmap(id);
    const window = new X11Window(connection, id, this.hasManager, isInTime ? hiddenPlace : undefined);
    if (this.hasManager) void window.stayHeld();
    return window;
  }

  close(): void {
    this.connection.close();
  }
}

class X11Window implements ToolWindow {
  private shown = false;
  /**
   * `_NET_WM_STATE` atoms to restore at the next `show`: window managers drop them when a window is unmapped.
   */
  private states = new Set<number>();
  private isOverlay = false;
  private isFrameless = false;
  private looking: Promise<void> | undefined;

  constructor(
    private readonly connection: XConnection,
    readonly id: number,
    readonly isManaged: boolean,
    /** The hidden window that it is in: the window manager does not know it yet. */
    private holder: number | undefined,
  ) {}

  /** A busy window manager takes the window though it was moved away before its turn. */
  async stayHeld(): Promise<void> {
    const limit = performance.now() + HOLD_LIMIT_MS;
    while (this.holder && performance.now() < limit) {
      this.looking = this.lookAtParent(this.holder);
      await this.looking;
      await wait(HOLD_CHECK_MS, undefined, { ref: false });
    }
  }

  /**
   * At the root the window goes back into the holder; in some other parent, such as a manager's
   * frame, it is unmapped. Parent 0 means that it is gone, which needs nothing.
   */
  private async lookAtParent(holder: number): Promise<void> {
    const parent = await this.connection.parentOf(this.id);
    if (parent === this.connection.root) await this.connection.moveInto(holder, this.id);
    else if (parent && parent !== holder) this.connection.unmap(this.id);
  }

  async hide(): Promise<void> {
    if (!this.shown) return;
    this.shown = false;
    // This has to come before the unmapping below. An atom takes four bytes, so 12 bytes give
    // three states.
    const states = await this.connection.getProperty(this.id, '_NET_WM_STATE');
    this.states = new Set(
      Array.from({ length: states.length / 4 }, (_, index) => states.readUInt32LE(index * 4)),
    );
    // The window manager sets this one itself to report a window that is not visible; it is
    // nothing to ask for at the next `show`.
    this.states.delete(await this.connection.atom('_NET_WM_STATE_HIDDEN'));
    this.connection.unmap(this.id);
  }

  async show(quiet: boolean): Promise<void> {
    const { connection, id } = this;
    // A user time of 0 asks the window manager not to focus the window when it is mapped.
    if (quiet) await connection.setProperty(id, '_NET_WM_USER_TIME', CARDINAL, 0);
    await connection.setProperty(id, '_NET_WM_STATE', ATOM, ...this.states);
    if (this.isOverlay) await connection.setProperty(id, '_NET_WM_DESKTOP', CARDINAL, ALL_WORKSPACES);
    // On a busy machine the browser asks for a frame only after `removeFrame`.
    if (this.isFrameless) await this.removeFrame();
    this.shown = true;
    // Clearing the holder ends the loop of `stayHeld`, and waiting for `looking` lets a check
    // under way finish. Otherwise that check could find the window at the root and move it back
    // after `show`.
    const { holder } = this;
    this.holder = undefined;
    await this.looking;
    if (holder && (await connection.parentOf(id)) === holder) await connection.moveInto(connection.root, id);
    connection.map(id);
  }

  async removeFrame(): Promise<void> {
    this.isFrameless = true;
    const type = await this.connection.atom('_MOTIF_WM_HINTS');
    // The 2 marks only the decorations field as set, and the zero in third place asks for none.
    const onlyDecorations = [2, 0, 0, 0, 0];
    await this.connection.setProperty(this.id, '_MOTIF_WM_HINTS', type, ...onlyDecorations);
  }

  /**
   * Left, right, top and bottom; all zero while the property is missing or shorter than four
   * numbers.
   */
  async frameExtents(): Promise<[number, number, number, number]> {
    const found = await this.connection.getProperty(this.id, '_NET_FRAME_EXTENTS');
    const extent = (index: number) => (found.length < 16 ? 0 : found.readUInt32LE(index * 4));
    return [extent(0), extent(1), extent(2), extent(3)];
  }

  setBackground(color: number): void {
    const opaque = 0xff000000;
    // `color` has to fit in 24 bits: 0x336699 becomes 0xff336699.
    this.connection.setBackground(this.id, opaque + color);
  }

  setOnTop(flag: boolean): Promise<void> {
    return this.setState('_NET_WM_STATE_ABOVE', flag);
  }

  async setParent(parent: ToolWindow | undefined): Promise<void> {
    if (parent instanceof X11Window) {
      await this.connection.setProperty(this.id, 'WM_TRANSIENT_FOR', WINDOW, parent.id);
      if (this.shown) this.connection.raise(this.id);
    } else {
      await this.connection.deleteProperty(this.id, 'WM_TRANSIENT_FOR');
    }
  }

  async setSizeLimits(limits: { least: Size; most: Size } | null): Promise<void> {
    const { least, most } = limits ?? { least: NO_SIZE, most: NO_SIZE };
    // With limits the flags are 5 + 512 + 16 + 32 = 565, without them 517. The zero sizes written
    // for null then count for nothing, so null lifts earlier limits.
    const flags = HAS_PLACE | HAS_GRAVITY | (limits ? HAS_LEAST_SIZE | HAS_MOST_SIZE : 0);
    const place = [0, 0, 0, 0];
    const stepsRatioAndBase = [0, 0, 0, 0, 0, 0, 0, 0];
    await this.connection.setProperty(
      this.id,
      'WM_NORMAL_HINTS',
      SIZE_HINTS,
      flags,
      ...place,
      least.width,
      least.height,
      most.width,
      most.height,
      ...stepsRatioAndBase,
      STATIC_GRAVITY,
    );
  }

  async makeOverlay(): Promise<void> {
    this.isOverlay = true;
    this.connection.keepBackground(this.id);
    for (const state of ['ABOVE', 'FULLSCREEN', 'SKIP_TASKBAR', 'SKIP_PAGER']) {
      await this.setState(`_NET_WM_STATE_${state}`, true);
    }
  }

  /**
   * Before `show` a change only joins or leaves the saved set. Afterwards the manager has to be
   * asked: 1 adds and 0 removes, and the later 1 names a normal application as the sender.
   */
  private async setState(state: string, flag: boolean): Promise<void> {
    const atom = await this.connection.atom(state);
    if (!this.shown) return void (flag ? this.states.add(atom) : this.states.delete(atom));
    await this.connection.tellManager(this.id, '_NET_WM_STATE', flag ? 1 : 0, atom, 0, 1, 0);
  }
}
