import { computed, onScopeDispose, ref, watch } from 'vue';
import { secondsToClock } from '../../utilities/time';

export interface ProgressSliderProps {
  /** Length in pixels. */
  width?: number;
  /** The button is 12 px wide when "big", else 8 px. */
  buttonType?: string;
  /** 0 to 1. */
  percentNow?: number;
  /** Seconds of the medium, for the time tip. */
  duration?: number;
  /** Shows the time while the button is dragged. */
  showProgressTip?: boolean;
  disable?: boolean;
}

export const twoDecimals = (value: number) => Math.round(value * 100) / 100;

/**
 * Rules of the slider. The filled length never exceeds the track without the button, so the largest
 * fraction it can report lies below 1.
 */
export function useProgressSlider(props: Required<ProgressSliderProps>, report: (fraction: number) => void) {
  const buttonWidth = computed(() => (props.buttonType === 'big' ? 12 : 8));
  const filled = ref(0);
  const isDragging = ref(false);
  let startLength = 0;
  let startX = 0;

  const limit = (length: number) => Math.max(0, Math.min(length, props.width - buttonWidth.value));
  const fractionOf = (length: number) => twoDecimals(length / props.width);
  const show = (fraction: number) => (filled.value = limit(twoDecimals(fraction * props.width)));

  // Round floating-point errors: 0.29 × 100 s is slightly less than 29 s.
  const time = computed(() => secondsToClock(twoDecimals(fractionOf(filled.value) * props.duration)));

  function drag(event: MouseEvent): void {
    filled.value = limit(startLength + event.clientX - startX);
  }

  function stop(): void {
    isDragging.value = false;
    document.removeEventListener('pointermove', drag);
    document.removeEventListener('pointerup', drop);
    document.removeEventListener('pointercancel', drop);
  }

  function drop(): void {
    stop();
    report(fractionOf(filled.value));
  }

  function grab(event: MouseEvent): void {
    if (props.disable) return;
    isDragging.value = true;
    startLength = filled.value;
    startX = event.clientX;
    document.addEventListener('pointermove', drag);
    document.addEventListener('pointerup', drop);
    document.addEventListener('pointercancel', drop);
  }

  /** A press on the track at `x` pixels from its start. */
  function jump(x: number): void {
    if (!props.disable) report(fractionOf(Math.max(0, limit(x) - buttonWidth.value / 2)));
  }

  /** One step of the arrow keys. */
  function step(fraction: number): void {
    if (!props.disable) report(fractionOf(limit(filled.value + fraction * props.width)));
  }

  // Ignore the player's progress while the user drags.
  watch(
    () => [props.percentNow, props.width] as const,
    ([fraction]) => isDragging.value || show(fraction),
    { immediate: true },
  );
  onScopeDispose(stop);

  return { buttonWidth, filled, isDragging, time, grab, jump, step };
}
