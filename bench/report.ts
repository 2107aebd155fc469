export type Unit = "ms" | "µs" | "%" | "messages/s";

/** Prints what was measured in several runs. */
export function report(name: string, unit: Unit, results: readonly number[]): void {
  const sorted = results.toSorted((a, b) => a - b);
  const median = sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
  const worst = (unit === "messages/s" ? sorted[0] : sorted.at(-1)) ?? Number.NaN;
  const words = [median, worst].map((value) =>
    value.toLocaleString("en", { maximumSignificantDigits: 3 }),
  );
  console.log(`${name.padEnd(52)} ${words[0]} ${unit}, worst ${words[1]}`);
}
