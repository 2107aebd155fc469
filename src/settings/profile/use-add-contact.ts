/*
 * Adds a person to the contacts through the client and reports while that is under way. A failure
 * is logged and shown as a toast, not thrown, so callers needn't catch anything.
 */
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { pageLog } from "@/telemetry/page-log";
import { toastError } from "@/ui/overlays/toast-error";

/** Keeps somebody among the user's contacts. */
export function useAddContact(userId: string | undefined): {
  busy: boolean;
  add: () => Promise<void>;
} {
  const [busy, setBusy] = useState(false);
  const add = async () => {
    // A second press during a running call is dropped.
    if (!userId || busy) return;
    setBusy(true);
    try {
      await ulmera().users.addContact(userId);
    } catch (error) {
      pageLog("web", "error", "[profile] addContact failed", { error: String(error) });
      toastError("ulmera.profile.addContactFailed", error);
    }
    // Reached after a failure too, so the user can try again.
    setBusy(false);
  };
  return { busy, add };
}
