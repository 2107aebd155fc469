/*
 * Sends answers and deletions to the events service and turns a failure into a log entry, a toast
 * and `false`. Callers get a boolean instead of an exception.
 */
import type { RsvpStatus } from "@proto/ulmera/v1/domain/event_pb";
import { ulmera } from "@/client/current-client";
import { pageLog } from "@/telemetry/page-log";
import { toastError } from "@/ui/overlays/toast-error";

/** Answers for a whole event; UNSPECIFIED takes the answer back. False when it wasn't taken. */
export async function setRsvpWithToast(eventId: string, status: RsvpStatus): Promise<boolean> {
  try {
    // Awaited inside the `try`: a promise merely returned would reject past the `catch`.
    await ulmera().events.setRsvp(eventId, status);
    return true;
  } catch (error) {
    pageLog("web", "error", "[event] rsvp failed", { err: String(error) });
    toastError("ulmera.events.rsvpFailed", error);
    return false;
  }
}

/**
 * False when the deletion failed, which the user has then been told.
 */
export async function deleteEventWithToast(eventId: string): Promise<boolean> {
  try {
    await ulmera().events.deleteEvent(eventId);
    return true;
  } catch (error) {
    pageLog("web", "error", "[event] delete failed", { err: String(error) });
    toastError("ulmera.events.deleteFailed", error);
    return false;
  }
}
