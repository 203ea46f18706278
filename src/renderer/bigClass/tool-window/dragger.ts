/*
 * Moves an element with the pointer inside a container and reports each stage through events. A
 * press on the handle puts listeners on the window; the first real move turns the press into a
 * drag, and from then on a frame loop writes the transform while `position` is kept by arithmetic.
 * Letting go turns the offset into right and top styles, clears the transform and measures
 * `position` again. Disabling, destroying and the frame loop all meet in `isEnabled`, `isDragging`
 * and `pressed`, so the order in which these change matters.
 */
import { FORM_TAGS, INPUT_TYPES_WITHOUT_TEXT, POSITIONED, type Axis } from '@foundation/utilities/dragging';
import { blurActive, isRealMove, resolveElement, toPercent, toPx } from '@foundation/utilities/dom-metrics';
import { TinyEventEmitter } from '@foundation/utilities/emitter';

export interface Point {
  x: number;
  y: number;
}

/** Pixels within the container. */
export interface DragPosition {
  right: number;
  top: number;
  left: number;
}

export interface Margins {
  top: number;
  left: number;
  right: number;
  bottom: number;
}

/** As styles, those that an element is held by. */
export type Edges = Partial<Record<keyof Margins, string>>;

export interface DraggerOptions {
  /** Bounds the drag, and positions are measured in it; the page's body by default. */
  containment?: HTMLElement | string;
  /** Kept free inside the container. */
  boundingRectMargin?: Margins;
  /** Selector of the part that starts a drag; the element itself by default. */
  handle?: string;
  /** Positions are written as percentages of the container. */
  isPercentage?: boolean;
  /** Only along this axis. */
  direction?: Axis;
}

/**
 * A drag sends pointerDown, dragStart, then dragMove after each pointerMove, and pointerUp before
 * dragEnd. A press without a real move sends no drag events.
 */
interface DraggerEvents {
  /** A listener may enable or disable the dragger here. */
  beforePointerDown: [event: PointerEvent];
  pointerDown: [event: PointerEvent];
  pointerMove: [event: PointerEvent];
  pointerUp: [event: PointerEvent];
  dragStart: [event: PointerEvent, position: DragPosition];
  /**
   * The pointer's whole offset since the press, before axis and limits are applied; dragEnd
   * carries the offset that was kept.
   */
  dragMove: [event: PointerEvent, offset: Point];
  dragEnd: [position: DragPosition, offset: Point];
}

const NO_MARGINS: Margins = { top: 0, left: 0, right: 0, bottom: 0 };
/**
 * When the room is too small and `most` lies below `least`, `most` wins: clamp(0, -10, -50) gives
 * -50.
 */
const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most);

/** Follows a press on form elements only where it doesn't place a text cursor. */
function isForTyping(target: EventTarget | null): boolean {
  if (!(target instanceof Element)) return false;
  const isField = (FORM_TAGS as readonly string[]).includes(target.tagName);
  // Only an input element has a type here; for other form tags '' is looked up in the list.
  const type = target instanceof HTMLInputElement ? target.type : '';
  return isField && !(INPUT_TYPES_WITHOUT_TEXT as readonly string[]).includes(type);
}

/** An element that is moved by the pointer. While it moves only its transform changes, once a frame. */
export class Dragger extends TinyEventEmitter<DraggerEvents> {
  readonly element: HTMLElement;
  readonly container: HTMLElement;
  /** Selector that finds the element again: in layers and in stored positions. */
  readonly elementIdentify: string;
  /**
   * Measured after each placing, and reckoned from `startPosition` during a drag.
   */
  position: DragPosition;
  /**
   * Read at the press and at every move: disabling during a drag freezes the offset, and letting
   * go still places the element there.
   */
  isEnabled = true;
  protected isDragging = false;
  /**
   * Offset from `startPosition` after axis and limits; the frame loop reads the latest value.
   */
  private dragPoint: Point = { x: 0, y: 0 };
  /**
   * Set from the press until the release; the id keeps a second finger from steering or ending the
   * drag.
   */
  private pressed: { id: number; at: Point } | undefined;
  /** Offsets that the margins allow, as least and most. */
  private limits: { x: [number, number]; y: [number, number] } | undefined;
  private startPosition: DragPosition;
  /**
   * Aborting it removes the pointerdown listeners and, through `press`, those of a drag under way.
   */
  private readonly listeners = new AbortController();

  constructor(
    target: HTMLElement | string,
    protected readonly options: DraggerOptions = {},
  ) {
    super();
    const element = resolveElement(target);
    if (!element) throw new Error(`There is nothing to drag: ${target}`);
    this.element = element;
    this.container = resolveElement(options.containment) ?? document.body;
    // Taken once, so classes added later, such as is-dragging, aren't part of it. Without an id,
    // the classes "tool timer" give ".tool.timer".
    this.elementIdentify = element.id
      ? `#${CSS.escape(element.id)}`
      : [...element.classList].map((name) => `.${CSS.escape(name)}`).join('');
    // Without a position the browser would ignore the edges that `place` writes.
    if (!(POSITIONED as readonly string[]).includes(getComputedStyle(element).position)) {
      element.style.position = 'relative';
    }
    this.position = this.measure();
    this.startPosition = this.position;
    this.setHandles();
  }

  protected get margins(): Margins {
    return this.options.boundingRectMargin ?? NO_MARGINS;
  }

  enable(): void {
    this.isEnabled = true;
  }

  disable(): void {
    this.isEnabled = false;
  }

  /**
   * A drag under way ends without dragEnd, and the frame loop stops at its next frame.
   */
  destroy(): void {
    this.listeners.abort();
    this.isDragging = false;
  }

  /**
   * Falls back to the whole element when the selector finds nothing. Each call adds a listener and
   * leaves the earlier ones in place.
   */
  setHandles(selector = this.options.handle): void {
    const found = selector ? this.element.querySelector<HTMLElement>(selector) : null;
    if (found) found.style.cursor = 'move';
    const { signal } = this.listeners;
    (found ?? this.element).addEventListener('pointerdown', (event) => this.press(event), { signal });
  }

  setRightTop(right: number, top: number): void {
    const { offsetWidth: width, offsetHeight: height } = this.container;
    const place = this.options.isPercentage
      ? { right: toPercent(right, width), top: toPercent(top, height) }
      : { right: toPx(right), top: toPx(top) };
    this.place(place);
  }

  setLeftTop(left: number, top: number): void {
    this.place({ left: toPx(left), top: toPx(top) });
  }

  setRightBottom(right: number, bottom: number): void {
    this.place({ right: toPx(right), bottom: toPx(bottom) });
  }

  setLeftBottom(left: number, bottom: number): void {
    this.place({ left: toPx(left), bottom: toPx(bottom) });
  }

  /**
   * All four edges are reset first, so that an old left can't compete with a new right. The
   * transform goes too: its offset is already contained in the new edges and would otherwise count
   * twice.
   */
  protected place(edges: Edges): void {
    const cleared = { left: 'auto', right: 'auto', top: 'auto', bottom: 'auto', transform: '' };
    Object.assign(this.element.style, cleared, edges);
    this.position = this.measure();
  }

  /** Distances from the container's edges. While a window opens, it is drawn smaller than it is, around its centre. */
  protected distances(): DragPosition {
    const element = this.element.getBoundingClientRect();
    const container = this.container.getBoundingClientRect();
    // A window 400 wide at left 50, drawn at half size, appears at 150 with a width of 200. Half
    // of what is missing is 100, and 150 - 100 gives 50 again.
    const missingWidth = (this.element.offsetWidth - element.width) / 2;
    const missingHeight = (this.element.offsetHeight - element.height) / 2;
    return {
      right: container.right - element.right - missingWidth,
      top: element.top - container.top - missingHeight,
      left: element.left - container.left - missingWidth,
    };
  }

  private measure(): DragPosition {
    const { right, top, left } = this.distances();
    // Truncating -0.4 gives -0, which `|| 0` turns into a plain 0.
    return { right: Math.trunc(right) || 0, top: Math.trunc(top) || 0, left: Math.trunc(left) || 0 };
  }

  private press(event: PointerEvent): void {
    this.emit('beforePointerDown', event);
    // `isEnabled` is read only after beforePointerDown, so that a listener can still change it for
    // this very press.
    if (!this.isEnabled || event.button !== 0 || this.pressed || isForTyping(event.target)) return;
    this.pressed = { id: event.pointerId, at: { x: event.pageX, y: event.pageY } };
    this.dragPoint = { x: 0, y: 0 };
    event.preventDefault();
    blurActive();
    const following = new AbortController();
    const { signal } = following;
    // Destroying the dragger also ends the current press. The listener carries the press's own
    // signal, so it goes with the release and doesn't pile up.
    this.listeners.signal.addEventListener('abort', () => following.abort(), { signal });
    const ifOwn = (handler: (event: PointerEvent) => void) => (next: PointerEvent) => {
      if (next.pointerId === this.pressed?.id) handler(next);
    };
    const end = ifOwn((next) => {
      following.abort();
      this.release(next);
    });
    // On the window, as the pointer may leave the element while it drags.
    window.addEventListener(
      'pointermove',
      ifOwn((next) => this.move(next)),
      { signal },
    );
    window.addEventListener('pointerup', end, { signal });
    // The system took the pointer, for a gesture or another window: the element stays where it is.
    window.addEventListener('pointercancel', end, { signal });
    this.element.classList.add('is-pointer-down');
    this.emit('pointerDown', event);
  }

  private move(event: PointerEvent): void {
    this.emit('pointerMove', event);
    if (!this.isEnabled || !this.pressed) return;
    const { at } = this.pressed;
    const offset = { x: event.pageX - at.x, y: event.pageY - at.y };
    // The offset counts from the press, so the first step of a drag includes the way that was
    // needed to start it.
    if (!this.isDragging && isRealMove(offset)) this.start(event);
    if (!this.isDragging) return;
    event.preventDefault();
    const { x, y } = this.contained(offset);
    const { right, top, left } = this.startPosition;
    // The right distance shrinks as the left one grows: from right 100 and left 300, a move by 30
    // gives 70 and 330.
    this.position = { right: right - x, top: top + y, left: left + x };
    this.dragPoint = { x, y };
    this.emit('dragMove', event, offset);
  }

  private start(event: PointerEvent): void {
    this.isDragging = true;
    this.startPosition = this.measure();
    this.position = this.startPosition;
    // Measured once for the whole drag; a container that changes its size meanwhile isn't noticed
    // before the next one.
    this.limits = this.measureLimits();
    this.element.classList.add('is-dragging');
    this.emit('dragStart', event, this.startPosition);
    const follow = () => {
      // Checked before writing: a frame still due after the release must not bring back the
      // transform that `place` has cleared.
      if (!this.isDragging) return;
      const { x, y } = this.dragPoint;
      this.element.style.transform = `translate3d(${x}px, ${y}px, 0)`;
      requestAnimationFrame(follow);
    };
    requestAnimationFrame(follow);
  }

  /**
   * How far the element may go from where it stands, inside the container's border. With a
   * container 1000 wide, an element 300 wide at x 200 and margins of 68, x runs from 68 - 200 =
   * -132 to 1000 - 200 - 300 - 68 = 432. Without `containment` nothing limits the drag, though
   * positions are still measured in the body.
   */
  private measureLimits(): typeof this.limits {
    if (!this.options.containment) return undefined;
    const { container } = this;
    const { top, left, right, bottom } = this.margins;
    const element = this.element.getBoundingClientRect();
    const bounds = container.getBoundingClientRect();
    const x = element.left - bounds.left - container.clientLeft;
    const y = element.top - bounds.top - container.clientTop;
    return {
      x: [left - x, container.clientWidth - x - element.width - right],
      y: [top - y, container.clientHeight - y - element.height - bottom],
    };
  }

  private contained({ x, y }: Point): Point {
    const { direction } = this.options;
    const { limits } = this;
    return {
      x: direction === 'y' ? 0 : limits ? clamp(x, ...limits.x) : x,
      y: direction === 'x' ? 0 : limits ? clamp(y, ...limits.y) : y,
    };
  }

  private release(event: PointerEvent): void {
    this.pressed = undefined;
    this.element.classList.remove('is-pointer-down', 'is-dragging');
    if (this.isDragging) {
      // Before the placing, so that the frame loop writes no more. `setRightTop` measures again,
      // and dragEnd therefore carries the place where the element really stands.
      this.isDragging = false;
      this.setRightTop(this.position.right, this.position.top);
      this.emit('pointerUp', event);
      this.emit('dragEnd', this.position, this.dragPoint);
    } else this.emit('pointerUp', event);
  }
}
