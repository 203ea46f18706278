/*
 * Routes pointer events on the surface's frame to the tool that is current at that moment. A press
 * on a drawing place starts a drag and stores its pointer id; until that pointer is lifted or
 * cancelled, its moves go to the tool's move and those of other pointers are dropped. Without a
 * drag, moves become hover.
 */
import type { Surface } from '../draw/surface';
import type { Tool } from './tool';

interface PointerRules {
  tool(): Tool;
  /** Without the right to draw, tools get `hover` events only. */
  mayDraw(): boolean;
  /** Called before a tool's `down`. */
  onDown(): void;
}

/** Passes the browser's pointer events to the current tool; a second pointer is ignored meanwhile. */
export class PointerInput {
  private pointer?: number;
  private readonly listeners = new AbortController();

  constructor(
    private readonly surface: Surface,
    private readonly rules: PointerRules,
  ) {
    const { frame } = surface;
    const options = { signal: this.listeners.signal };
    frame.addEventListener('pointerdown', (event) => this.down(event), options);
    frame.addEventListener('pointermove', (event) => this.move(event), options);
    frame.addEventListener('pointerup', (event) => this.up(event), options);
    frame.addEventListener('pointercancel', (event) => this.up(event), options);
  }

  destroy(): void {
    this.listeners.abort();
  }

  private down(event: PointerEvent): void {
    if (this.pointer !== undefined || event.button !== 0) return;
    // A refused press leaves pointer unset, so its moves still arrive as hover.
    if (!this.surface.isDrawingPlace(event) || !this.rules.mayDraw()) return;
    this.pointer = event.pointerId;
    // Keeps the events coming to the frame when the pointer leaves it during the drag.
    this.surface.frame.setPointerCapture(event.pointerId);
    this.rules.onDown();
    this.rules.tool().down?.({ ...this.surface.toBoard(event), event });
  }

  private move(event: PointerEvent): void {
    // Asked for on each event: after a change of tool during a drag, the new one gets move and up
    // without a down and must bear that.
    const tool = this.rules.tool();
    if (this.pointer === undefined) {
      tool.hover?.(this.surface.toBoard(event), event);
    } else if (event.pointerId === this.pointer) {
      // The browser may merge several moves into one event; the merged ones give a finer path. The
      // list can be empty, then the event itself counts.
      const steps = event.getCoalescedEvents();
      tool.move?.(this.surface.toBoardAll(steps.length > 0 ? steps : [event]), event);
    }
  }

  private up(event: PointerEvent): void {
    if (event.pointerId !== this.pointer) return;
    this.pointer = undefined;
    this.rules.tool().up?.({ ...this.surface.toBoard(event), event });
  }
}
