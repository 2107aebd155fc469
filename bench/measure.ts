import { report, type Unit } from "./report";

const { gc } = globalThis as { gc?: (options?: { type: "minor" }) => void };

/** Clears up before a run, so that it doesn't pay for what was made before it. */
export const clearUp = () => gc?.();

/** The same for a run of a few milliseconds: what it works on stays where the processor has it at hand. */
export const clearUpLightly = () => gc?.({ type: "minor" });

const RUNS = 11;

/**
 * Prints what `run` says it took. Code is at its speed after some hundred calls: short runs need more
 * of them first, and those that prepare a lot need more time for it.
 */
export async function measure(
  name: string,
  unit: Unit,
  run: () => Promise<number> | number,
  warmUpMs = 1000,
): Promise<void> {
  const start = performance.now();
  for (let index = 0; index < 3 || performance.now() - start < warmUpMs; index++) await run();
  const results: number[] = [];
  for (let index = 0; index < RUNS; index++) results.push(await run());
  report(name, unit, results);
}
