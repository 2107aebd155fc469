import { isInCallStore } from "@/derived/calls/is-in-call";
import { pageLog } from "@/telemetry/page-log";

/** "idle": the browser itself ends the lock of a hidden page. */
export type WakeLockAction = "acquire" | "idle" | "release";

export function wakeLockDecision(
  isInCall: boolean,
  visibility: DocumentVisibilityState,
): WakeLockAction {
  if (!isInCall) return "release";
  return visibility === "visible" ? "acquire" : "idle";
}

let lock: WakeLockSentinel | null = null;
let isRequested = false;
/** Something changed while the browser thought about the request. */
let isChangePending = false;

async function acquire(): Promise<void> {
  if (lock) return;
  isRequested = true;
  try {
    const granted = await navigator.wakeLock.request("screen");
    lock = granted;
    granted.addEventListener("release", () => {
      if (lock === granted) lock = null;
    });
  } catch (error) {
    // The battery is low, or the page was hidden meanwhile; the next change asks again.
    pageLog("pwa", "info", "[wake-lock] request rejected", { error: String(error) });
  }
  isRequested = false;
  if (!isChangePending) return;
  isChangePending = false;
  follow();
}

function release(): void {
  const held = lock;
  lock = null;
  held?.release().catch(() => {});
}

function follow(): void {
  if (isRequested) {
    isChangePending = true;
    return;
  }
  const isInCall = isInCallStore.get();
  const action = wakeLockDecision(isInCall, document.visibilityState);
  if (action === "acquire") void acquire();
  else if (action === "release") release();
}

/** Keeps the screen on during a call. */
export function startWakeLock(): void {
  if (!("wakeLock" in navigator)) return;
  isInCallStore.listen(follow);
  follow();
  document.addEventListener("visibilitychange", follow);
}
