import { PersistedValue } from "@/lib/store/persisted-value";

export type CallPreviewMode = "compact" | "expanded";

/** How much the chat list shows of a running call; the user's choice on this device. */
export const callPreviewMode = new PersistedValue<CallPreviewMode>("ulmera:call-preview-mode", {
  parse: (text) => (text === "expanded" ? text : "compact"),
  format: String,
});

export const setCallPreviewMode = (mode: CallPreviewMode): void => callPreviewMode.set(mode);
