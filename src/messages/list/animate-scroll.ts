import { clamp } from "@/lib/clamp";

/** A longer way is jumped, but for its end. */
const longestAnimatedPx = 1200;

const prefersStillness = () => matchMedia("(prefers-reduced-motion: reduce)").matches;

/** Only one list moves by itself at a time. */
let stopRunning: (() => void) | null = null;

/**
 * Scrolls until `measure` says 0: how many pixels the container still has to go. It is asked in
 * every frame, so rows and pictures that arrive on the way can't spoil the landing. Gives the
 * function that stops it; `onEnd` is called in any case, once.
 */
export function animateScroll(
  container: HTMLElement,
  measure: () => number,
  onEnd: () => void = () => {},
): () => void {
  stopRunning?.();
  const whole = measure();
  const distance = clamp(whole, -longestAnimatedPx, longestAnimatedPx);
  const length = Math.abs(distance);
  const duration = length < 1 || prefersStillness() ? 0 : 300 + (length / longestAnimatedPx) * 300;
  const power = length <= 300 ? 3.5 : 6;
  const start = performance.now();
  let frame = 0;

  const stop = () => {
    if (stopRunning !== stop) return;
    stopRunning = null;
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
  stopRunning = stop;
  step(start);
  return stop;
}
