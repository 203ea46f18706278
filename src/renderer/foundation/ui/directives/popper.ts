/*
 * Shows short texts in a single tooltip element that all bound elements share. The listeners added
 * at mount lead either to show, which fills, measures and places the tip, or to park, which moves
 * it away. Text, placement and click state are kept for each element, while the owner variable
 * tells whose text is up. An element may therefore park the tip only while it is the owner.
 */
import type { DirectiveBinding, ObjectDirective } from 'vue';
import { zIndexOf } from '../layers';
import { POPPER_PLACEMENTS, popperPlace, type PopperPlacement } from './popper-place';
import './popper.css';

interface Bound {
  text: string;
  placement: PopperPlacement | undefined;
  /** After a click the tooltip is hidden until the pointer leaves. */
  isClicked: boolean;
}

const bound = new WeakMap<HTMLElement, Bound>();
/** One shared tooltip element for the page, moved off-screen while unused. */
let tip: HTMLElement | undefined;
/**
 * Undefined while the tip is parked.
 */
let owner: HTMLElement | undefined;

function createTip(): HTMLElement {
  const element = document.createElement('div');
  element.className = 'popper';
  element.role = 'tooltip';
  element.style.zIndex = String(zIndexOf('global', 'toast'));
  // Going from the tip back to its element fires this first and the element's mouseenter after it,
  // so the tip is shown again.
  element.addEventListener('mouseleave', () => park());
  document.body.append(element);
  return element;
}

function park(): void {
  // Also forgets the owner's click, so whoever wants to keep that flag must set it after parking.
  if (owner) bound.get(owner)!.isClicked = false;
  owner = undefined;
  if (!tip) return;
  tip.classList.remove('shown');
  // Moved away rather than taken out of the layout, so that show can still measure it.
  tip.style.left = tip.style.top = '-9999px';
}

function show(element: HTMLElement): void {
  const { text, placement, isClicked } = bound.get(element)!;
  if (!text || isClicked || !tip) return;
  owner = element;
  // Replaces all classes, which drops the previous owner's placement. Class and text must be set
  // before the tip is measured below, as its size depends on them.
  tip.className = ['popper', placement].filter(Boolean).join(' ');
  tip.textContent = text;
  const page = { width: window.innerWidth, height: window.innerHeight };
  const place = popperPlace(placement, element.getBoundingClientRect(), tip.getBoundingClientRect(), page);
  tip.style.left = `${place.left}px`;
  tip.style.top = `${place.top}px`;
  tip.classList.add('shown');
}

function leave(event: Event): void {
  const element = event.currentTarget as HTMLElement;
  // The pointer went onto the tip, which then handles its own mouseleave. A focusout is no
  // MouseEvent and goes on.
  if (event instanceof MouseEvent && event.relatedTarget === tip) return;
  bound.get(element)!.isClicked = false;
  if (owner === element) park();
}

function press(event: Event): void {
  const element = event.currentTarget as HTMLElement;
  if (owner === element) park();
  // Must follow park, which would reset the flag.
  bound.get(element)!.isClicked = true;
}

const enter = (event: Event) => show(event.currentTarget as HTMLElement);

function focus(event: Event): void {
  // A button focused by a mouse press normally does not match, so the press does not bring the tip
  // back.
  if ((event.target as Element).matches(':focus-visible')) enter(event);
}

/**
 * focusin and focusout bubble, unlike focus and blur, so focus on a child counts too.
 */
const LISTENERS: Record<string, (event: Event) => void> = {
  mouseenter: enter,
  mouseleave: leave,
  click: press,
  focusin: focus,
  focusout: leave,
};

function placementOf({ modifiers, arg }: DirectiveBinding): PopperPlacement | undefined {
  // If several placements are given, the first in the order of the list wins; none means beside
  // the element.
  return POPPER_PLACEMENTS.find((placement) => placement === arg || placement in modifiers);
}

/** `v-popper.bottom="t('…')"`: a short explanation while the pointer or the keyboard is on the element. */
export const vPopper: ObjectDirective<HTMLElement, string | undefined> = {
  mounted(element, binding) {
    tip ??= createTip();
    bound.set(element, { text: binding.value ?? '', placement: placementOf(binding), isClicked: false });
    for (const [name, listener] of Object.entries(LISTENERS)) element.addEventListener(name, listener);
  },
  updated(element, { value = '' }) {
    const known = bound.get(element)!;
    if (known.text === value) return;
    known.text = value;
    if (owner !== element) return;
    // show returns early for an empty text and would leave the old one standing, hence park.
    if (value) show(element);
    else park();
  },
  beforeUnmount(element) {
    // An element that is removed gets no mouseleave, so the tip would stay behind.
    if (owner === element) park();
    for (const [name, listener] of Object.entries(LISTENERS)) element.removeEventListener(name, listener);
  },
};
