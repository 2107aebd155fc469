import { clamp } from "@/lib/clamp";

/** A longer way is jumped, but for its end. */
const longestAnimatedPx = 1200;

const prefersStillness = () => matchMedia("(prefers-reduced-motion: reduce)").matches;

/** Only one list moves by itself at a time. */
let running: { readonly container: HTMLElement; readonly stop: () => void } | null = null;

/** Leaves a list where it is on its way; one that doesn't move by itself isn't concerned. */
export function stopScroll(container: HTMLElement): void {
  if (running?.container === container) running.stop();
}

/**
 * Scrolls until `measure` says 0: how many pixels the container still has to go. It is asked in
 * every frame, so rows and pictures that arrive on the way can't spoil the landing. `onEnd` is called
 * in any case, once.
 */
export function animateScroll(
  container: HTMLElement,
  measure: () => number,
  onEnd: () => void,
): void {
  running?.stop();
  const whole = measure();
  const distance = clamp(whole, -longestAnimatedPx, longestAnimatedPx);
  const length = Math.abs(distance);
  const duration = length < 1 || prefersStillness() ? 0 : 300 + (length / longestAnimatedPx) * 300;
  const power = length <= 300 ? 3.5 : 6;
  const start = performance.now();
  let frame = 0;

  const stop = () => {
    running = null;
    cancelAnimationFrame(frame);
    onEnd();
  };
  const step = (now: number) => {
    const time = duration === 0 ? 1 : clamp((now - start) / duration, 0, 1);
    const remaining = distance * (1 - time) ** power;
    container.scrollTop += measure() - remaining;
    if (time < 1) frame = requestAnimationFrame(step);
    else stop();
  };
  running = { container, stop };
  step(start);
}
