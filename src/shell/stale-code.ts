import { type ComponentType, lazy } from "react";
import { toast } from "sonner";
import { translate } from "@/i18n/i18n";
import { pageLog } from "@/telemetry/page-log";
import { activeCallSessionStore } from "./call-session";

/**
 * The code of a page gets stale when a newer build replaces its files: parts that load on first use
 * are gone then, and only a reload helps. It never comes during a call, and never twice in a row.
 */
export type StaleCodeAction = "notify" | "ignore" | "reload";

const markerKey = "ulmera:stale-chunk-reload-at";
const leastBetweenReloadsMs = 60_000;
/** Lets what is being written to the disk get there. */
const reloadDelayMs = 800;

export function staleChunkDecision(
  nowMs: number,
  lastReloadMs: number | null,
  isInCall: boolean,
): StaleCodeAction {
  if (isInCall) return "notify";
  const isRecent = lastReloadMs !== null && nowMs - lastReloadMs < leastBetweenReloadsMs;
  return isRecent ? "ignore" : "reload";
}

function lastReload(): number | null {
  try {
    const at = Number(sessionStorage.getItem(markerKey) ?? Number.NaN);
    return Number.isFinite(at) ? at : null;
  } catch {
    return null;
  }
}

function markReload(): boolean {
  try {
    sessionStorage.setItem(markerKey, String(Date.now()));
    return true;
  } catch {
    // Without the mark a page whose files stay away would reload for ever.
    return false;
  }
}

/** Does what can be done about stale code now, and says what that was. */
export function recoverStaleChunk(): StaleCodeAction {
  const isInCall = activeCallSessionStore.get() !== null;
  const action = staleChunkDecision(Date.now(), lastReload(), isInCall);
  if (action === "notify") {
    toast(translate("ulmera.app.updateReloadAfterCall"), { id: markerKey });
  }
  if (action !== "reload") return action;
  if (!markReload()) return "ignore";
  setTimeout(() => location.reload(), reloadDelayMs);
  return "reload";
}

/** Failures to load code for which the page reloads, now or after the call. */
const handledFailures = new WeakSet<Error>();

/** Called once: looks after every part of the code that can't be loaded. */
export function watchStaleChunks(): void {
  window.addEventListener("vite:preloadError", ({ payload }) => {
    const action = recoverStaleChunk();
    pageLog("web", "warn", "[stale-chunk] preload failed", { action });
    if (action !== "ignore") handledFailures.add(payload);
  });
}

/**
 * Loads a part of the code that isn't there from the start; all of them go through here. When the
 * page reloads for it the part stays on its way: a failure would end the screen around it, and a
 * call with it.
 */
export async function loadPart<Part>(load: () => Promise<Part>): Promise<Part> {
  try {
    return await load();
  } catch (error) {
    if (error instanceof Error && handledFailures.has(error)) return new Promise(() => {});
    throw error;
  }
}

/** A component whose code loads when it is first drawn. */
export const lazyPart = <Props extends object>(load: () => Promise<ComponentType<Props>>) =>
  lazy(async () => ({ default: await loadPart(load) }));
