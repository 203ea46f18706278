import type { Bounds } from '@common/geometry';
import { freePart } from '@foundation/ui';
import { toPx } from '@foundation/utilities/dom-metrics';
import { freePlace, moveInto } from './free-place';
import { bringToFront, registerLayer, removeLayer } from './layers';
import { Dragger, type DraggerOptions, type Edges } from './dragger';
import { positionStorage } from './position-storage';
import { windowsOver } from './windows-over';

interface ToolDraggerOptions extends DraggerOptions {
  /** Keeps its place for the next opening in this lesson. */
  isRememberLocation?: boolean;
  /** The tool waits for this user's answer: no other window stands above it. */
  asks?: () => boolean;
  /** Another layer than its own, for as long as there is a value. */
  raisedTo?: () => number | undefined;
}

const GLIDE_MS = 200;

/** All floating windows, in the order in which they were opened. */
const open = new Set<ToolDragger>();

/** A floating window of the class: above the others once touched, and never outside of its container. */
export class ToolDragger extends Dragger {
  private readonly resizing = new ResizeObserver(() => requestAnimationFrame(() => this.settle()));
  private readonly touching = new AbortController();
  /** The edges that hold the window in its own place: it goes back there when nothing pushes it aside any longer. */
  private own: Edges | undefined;
  /** A user has put the window where it is, here or at another client. */
  private isPlaced = false;
  /** Another window of the client lies above the own place. */
  private isHidden = false;
  private gliding: Animation | undefined;

  constructor(target: HTMLElement | string, options: ToolDraggerOptions = {}) {
    super(target, options);
    const { isRememberLocation = true } = options;
    const { element, elementIdentify } = this;
    const ownLayer = Number(getComputedStyle(element).zIndex) || 0;
    registerLayer(elementIdentify, () => options.raisedTo?.() ?? ownLayer, options.asks);
    const stored = isRememberLocation ? positionStorage.find(elementIdentify) : undefined;
    if (stored) this.setRightTop(stored.right, stored.top);
    else if (this.others.length > 0) this.push(this.box, freePlace(this.box, this.others, this.room));
    this.fixZIndex();
    element.addEventListener('pointerdown', () => this.fixZIndex(), { signal: this.touching.signal });
    if (isRememberLocation) this.on('dragEnd', (position) => positionStorage.save(elementIdentify, position));
    open.add(this);
    this.settle();
    this.resizing.observe(this.container);
    this.resizing.observe(element);
  }

  /** The window's place in the container; its size is the one that it has once it is open. */
  private get box(): Bounds {
    const { left: x, top: y } = this.distances();
    return { x, y, width: this.element.offsetWidth, height: this.element.offsetHeight };
  }

  /** Where the window may stand. */
  private get room(): Bounds {
    const { top, left, right, bottom } = this.margins;
    const { width, height } = this.container.getBoundingClientRect();
    return { x: left, y: top, width: width - left - right, height: height - top - bottom };
  }

  /** The windows that were opened earlier: of two, the newer one steps aside. */
  private get others(): Bounds[] {
    const all = [...open];
    return all
      .slice(0, open.has(this) ? all.indexOf(this) : undefined)
      .map(({ element }) => element)
      .filter(({ offsetParent }) => offsetParent === this.container)
      .map(({ offsetLeft: x, offsetTop: y, offsetWidth: width, offsetHeight: height }) => ({
        x,
        y,
        width,
        height,
      }));
  }

  protected override place(edges: Edges): void {
    this.own = undefined;
    this.isPlaced = true;
    this.isHidden = false;
    super.place(edges);
  }

  /** Moves the window without giving it a new place of its own. */
  private push(from: Bounds, to: Bounds): void {
    if (Math.abs(to.x - from.x) < 1 && Math.abs(to.y - from.y) < 1) return;
    const { width, height } = this.container.getBoundingClientRect();
    const right = toPx(Math.round(width - to.x - to.width));
    const bottom = height - to.y - to.height;
    // A window at the lower edge grows and folds upwards.
    const edge = bottom < to.y ? { bottom: toPx(Math.round(bottom)) } : { top: toPx(Math.round(to.y)) };
    super.place({ right, ...edge });
  }

  fixZIndex(): void {
    bringToFront(this.elementIdentify);
  }

  removePositionStorage(): void {
    positionStorage.remove(this.elementIdentify);
  }

  override destroy(): void {
    super.destroy();
    open.delete(this);
    this.touching.abort();
    this.resizing.disconnect();
    removeLayer(this.elementIdentify);
  }

  /** Another window of the client was shown, moved or hidden. */
  giveWay(): void {
    const { element } = this;
    const before = element.getBoundingClientRect();
    this.settle();
    const now = element.getBoundingClientRect();
    const way = [before.x - now.x, before.y - now.y].map(toPx).join(' ');
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    if (isCalm || this.isDragging || way === '0px 0px') return;
    this.gliding = element.animate(
      { translate: [way, '0px 0px'] },
      { duration: GLIDE_MS, easing: 'ease-out' },
    );
  }

  /**
   * Keeps the window inside the room, and out from under the client's other windows unless a user has put it there.
   */
  settle(): void {
    const { element, container, room } = this;
    if (this.isDragging || element.offsetWidth === 0 || container.offsetWidth === 0) return;
    // The end of the way is measured, not the way.
    this.gliding?.cancel();
    const { left, right, top, bottom } = element.style;
    const own = this.own ?? { left, right, top, bottom };
    Object.assign(element.style, own);
    const { box } = this;
    const inside = moveInto(box, room);
    const over = this.isPlaced ? [] : windowsOver(container);
    const free = freePart(room, inside, over);
    const wasHidden = this.isHidden;
    this.isHidden = free !== room;
    this.push(box, this.isHidden || wasHidden ? freePlace(inside, this.others, free, over) : inside);
    // On its return it may have found a tool in its place: then it belongs beside that one.
    this.own = wasHidden && !this.isHidden ? undefined : own;
  }
}
