/** By counter: what it was at the last sample. Whoever samples has one of their own. */
export type StatSampleMemory = Map<string, { readonly value: number; readonly time: number }>;

export const finiteOrNone = (field: unknown): number | undefined =>
  typeof field === "number" && Number.isFinite(field) ? field : undefined;

type StatDelta = { readonly growth: number; readonly seconds: number };

/** How much a counter has grown since the last sample; nothing at the first one. */
export function statDelta(
  memory: StatSampleMemory,
  key: string,
  value: number | undefined,
  now: number,
): StatDelta | undefined {
  if (value === undefined) return undefined;
  const before = memory.get(key);
  memory.set(key, { value, time: now });
  if (!before) return undefined;
  // A stream that begins anew counts from 0.
  const growth = Math.max(0, value - before.value);
  return { growth, seconds: (now - before.time) / 1000 };
}

export function bitrateKbpsFromBytes(
  memory: StatSampleMemory,
  key: string,
  bytes: number | undefined,
  now: number,
): number | undefined {
  const delta = statDelta(memory, key, bytes, now);
  return delta && delta.seconds > 0 ? (delta.growth * 8) / delta.seconds / 1000 : undefined;
}

export const percentOfTotal = (
  part: number | undefined,
  total: number | undefined,
): number | undefined => (part === undefined || !total ? undefined : (part / total) * 100);
