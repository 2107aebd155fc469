import { toast } from "sonner";
import { translate } from "@/i18n/i18n";
import { pageLog } from "@/telemetry/page-log";

const texts = {
  audioinput: {
    refused: "ulmera.calls.controls.micRefused",
    failed: "ulmera.calls.controls.micFailed",
  },
  videoinput: {
    refused: "ulmera.calls.controls.cameraRefused",
    failed: "ulmera.calls.controls.cameraFailed",
  },
} as const;

/** Says why nobody hears or sees the user: the browser refuses the device, or there is none. */
export function tellDeviceFailure(device: keyof typeof texts, error: unknown): void {
  const isRefused = error instanceof Error && error.name === "NotAllowedError";
  const key = texts[device][isRefused ? "refused" : "failed"];
  pageLog("web", "warn", `[call] ${device} failed`, { error: String(error) });
  // One notice, however often it fails.
  toast.error(translate(key), { id: key });
}
