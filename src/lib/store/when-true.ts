import type { Readable } from "./value-store";

/** Runs once: now, or as soon as the value is true. */
export function whenTrue(value: Readable<boolean>, run: () => void): void {
  if (value.get()) {
    run();
    return;
  }
  const stop = value.listen(() => {
    if (!value.get()) return;
    stop();
    run();
  });
}
