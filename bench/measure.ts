import { report, type Unit } from "./report";

/** Clears up before a run, so that it doesn't pay for what was made before it. */
export const clearUp = () => (globalThis as { gc?: () => void }).gc?.();

const RUNS = 11;

/** Prints what `run` says it took. */
export async function measure(
  name: string,
  unit: Unit,
  run: () => Promise<number> | number,
): Promise<void> {
  // The first runs only warm the code up.
  for (let index = 0; index < 3; index++) await run();
  const results: number[] = [];
  for (let index = 0; index < RUNS; index++) results.push(await run());
  report(name, unit, results);
}
