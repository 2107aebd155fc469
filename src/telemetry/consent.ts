import { PersistedValue } from "@/lib/store/persisted-value";

/** Whether the user lets the app report. Only the exact text "false" refuses. */
export const telemetryConsent = new PersistedValue<boolean>("ulmera:telemetry-consent", {
  parse: (text) => text !== "false",
  format: String,
});
