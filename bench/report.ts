export type Unit = "ms" | "µs" | "ns" | "%" | "messages/s";

/**
 * Prints what was measured in several runs: the middle one, the best and the worst. On a machine that
 * others use too, the best says most about the code.
 */
export function report(name: string, unit: Unit, results: readonly number[]): void {
  const sorted = results.toSorted((a, b) => a - b);
  if (unit === "messages/s") sorted.reverse();
  const middle = sorted[Math.floor(sorted.length / 2)];
  const words = [middle, sorted[0], sorted.at(-1)].map((value) =>
    (value ?? Number.NaN).toLocaleString("en", { maximumSignificantDigits: 3 }),
  );
  console.log(`${name.padEnd(52)} ${words[0]} ${unit}, best ${words[1]}, worst ${words[2]}`);
}
