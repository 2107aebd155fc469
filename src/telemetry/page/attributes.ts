import { diagnosticValue } from "@/lib/telemetry/sanitize";

export type FlatAttributes = Record<string, string | number | boolean>;

/** What may stand on spans and log records: texts, numbers and flags. Anything deeper is JSON. */
export function normalizeAttributes(
  attributes: object | undefined,
  clean: (text: string) => string,
): FlatAttributes {
  const flat: FlatAttributes = {};
  for (const [name, value] of Object.entries(diagnosticValue(attributes, undefined, clean) ?? {})) {
    if (value === null || value === undefined) continue;
    flat[name] = typeof value === "object" ? JSON.stringify(value) : value;
  }
  return flat;
}
