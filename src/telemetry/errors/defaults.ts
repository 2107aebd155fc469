/*
 * Supplies shared client options, with a sanitizer built around the text cleaner the caller passes
 * in.
 */
import { diagnosticValue, sanitizeText } from "@/lib/telemetry/sanitize";
import type { ErrorClientOptions } from "./types";

const breadcrumbBytes = 512;

/** How page and host report errors alike. */
export const errorClientDefaults = (
  clean: (text: string) => string = sanitizeText,
): Pick<ErrorClientOptions, "captureUnhandled" | "history" | "sanitize" | "exceptionLimits"> => ({
  captureUnhandled: false,
  history: { enabled: true, maxEntries: 1000, maxAgeMs: 600_000 },
  // Only breadcrumb data gets the 512 limit; the other areas pass undefined.
  sanitize: (value, { area }) =>
    diagnosticValue(value, area === "breadcrumb" ? breadcrumbBytes : undefined, clean),
  exceptionLimits: { maxDepth: 8, maxNodes: 16 },
});
