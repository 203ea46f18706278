import { freePlace, type Box } from './free-place';
import { bringToFront, registeredElements, registerLayer, removeLayer } from './layers';
import { Dragger, type DraggerOptions, type Edges } from './dragger';
import { positionStorage } from './position-storage';

interface ToolDraggerOptions extends DraggerOptions {
  /** Keeps its place for the next opening in this lesson. */
  isRememberLocation?: boolean;
  /** The tool waits for this user's answer: no other window stands above it. */
  asks?: () => boolean;
  /** Another layer than its own, for as long as there is a value. */
  raisedTo?: () => number | undefined;
}

/** A floating window of the class: above the others once touched, and never outside of its container. */
export class ToolDragger extends Dragger {
  private readonly resizing = new ResizeObserver(() => requestAnimationFrame(() => this.stayInside()));
  private readonly touching = new AbortController();
  /** Where it stood before a small room pushed it aside: it goes back there as the room grows. */
  private before: Edges | undefined;

  constructor(target: HTMLElement | string, options: ToolDraggerOptions = {}) {
    super(target, options);
    const { isRememberLocation = true } = options;
    const { element, elementIdentify } = this;
    const ownLayer = Number(getComputedStyle(element).zIndex) || 0;
    registerLayer(elementIdentify, () => options.raisedTo?.() ?? ownLayer, options.asks);
    const stored = isRememberLocation ? positionStorage.find(elementIdentify) : undefined;
    if (stored) this.setRightTop(stored.right, stored.top);
    else this.stepAside();
    this.fixZIndex();
    element.addEventListener('pointerdown', () => this.fixZIndex(), { signal: this.touching.signal });
    if (isRememberLocation) this.on('dragEnd', (position) => positionStorage.save(elementIdentify, position));
    this.resizing.observe(this.container);
    this.resizing.observe(element);
  }

  private stepAside(): void {
    const { element, container, margins } = this;
    const bounds = container.getBoundingClientRect();
    const others = registeredElements()
      .filter((other) => other !== element && container.contains(other) && other.offsetWidth > 0)
      .map((other): Box => {
        const { left, top, width, height } = other.getBoundingClientRect();
        return { left: left - bounds.left, top: top - bounds.top, width, height };
      });
    if (others.length === 0) return;
    const { left, top } = this.position;
    const wanted = { left, top, width: element.offsetWidth, height: element.offsetHeight };
    const place = freePlace(wanted, others, {
      left: margins.left,
      top: margins.top,
      width: bounds.width - margins.left - margins.right,
      height: bounds.height - margins.top - margins.bottom,
    });
    if (place.left !== left || place.top !== top) this.setLeftTop(place.left, place.top);
  }

  protected override place(edges: Edges): void {
    this.before = undefined;
    super.place(edges);
  }

  fixZIndex(): void {
    bringToFront(this.elementIdentify);
  }

  removePositionStorage(): void {
    positionStorage.remove(this.elementIdentify);
  }

  override destroy(): void {
    super.destroy();
    this.touching.abort();
    this.resizing.disconnect();
    removeLayer(this.elementIdentify);
  }

  stayInside(): void {
    const { element, container } = this;
    if (this.isDragging || element.offsetWidth === 0 || container.offsetWidth === 0) return;
    const { left: fromLeft, right: fromRight, top: fromTop, bottom: fromBottom } = element.style;
    const before = this.before ?? { left: fromLeft, right: fromRight, top: fromTop, bottom: fromBottom };
    Object.assign(element.style, before);
    const { right: marginRight, top, left, bottom } = this.margins;
    const place = this.distances();
    const bounds = container.getBoundingClientRect();
    const most = {
      right: bounds.width - element.offsetWidth - left,
      top: bounds.height - element.offsetHeight - bottom,
    };
    const inside = {
      right: Math.max(marginRight, Math.min(place.right, most.right)),
      top: Math.max(top, Math.min(place.top, most.top)),
    };
    const isOutside = Math.abs(inside.right - place.right) >= 1 || Math.abs(inside.top - place.top) >= 1;
    if (!isOutside) return;
    this.setRightTop(Math.round(inside.right), Math.round(inside.top));
    this.before = before;
  }
}
