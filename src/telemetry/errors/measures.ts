/** Milliseconds since 1970 as the text of nanoseconds, which no number holds exactly. */
export const nano = (milliseconds = Date.now()): string => `${milliseconds}000000`;

/** Orders and ages what happens in one program. Means nothing elsewhere. */
export const mono = (): number => performance.now();

/** A random id. `crypto.randomUUID` is missing on pages that came without encryption. */
export function id(): string {
  const random = crypto.getRandomValues(new Uint8Array(16));
  random[6] = ((random[6] as number) & 15) | 64;
  random[8] = ((random[8] as number) & 63) | 128;
  const digits = Array.from(random, (byte) => byte.toString(16).padStart(2, "0")).join("");
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-");
}
