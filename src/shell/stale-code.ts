import { toast } from "sonner";
import { completeTexts, translate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import { pageLog } from "@/telemetry/page-log";
import { reloadHold, whenNothingIsLost } from "./reload-hold";
import { reloadNewest } from "./web-app/updates";

/**
 * The code of a page gets stale when a newer build replaces its files: parts that load on first use
 * are gone then, and only a reload helps. It never comes during a call or over unsaved work, and never
 * twice in a row.
 * Without a connection those parts can't be had either, but a reload would lose the page.
 */
export type StaleCodeAction = "notify" | "ignore" | "reload";

const markerKey = "ulmera:stale-chunk-reload-at";
const afterCall = "ulmera.app.updateReloadAfterCall";
const afterWork = "ulmera.app.updateReloadAfterWork";
const leastBetweenReloadsMs = 60_000;
/** Lets what is being written to the disk get there. */
const reloadDelayMs = 800;
const longestAnswerMs = 5000;

export function staleChunkDecision(
  nowMs: number,
  lastReloadMs: number | null,
  isHeld: boolean,
): StaleCodeAction {
  if (isHeld) return "notify";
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

async function isThere(address: string): Promise<boolean> {
  if (navigator.onLine === false) return false;
  try {
    const { ok } = await fetch(address, {
      method: "HEAD",
      cache: "no-store",
      signal: AbortSignal.timeout(longestAnswerMs),
    });
    return ok;
  } catch {
    return false;
  }
}

/** Whether a reload would bring the page back. */
export const canReload = (): Promise<boolean> => isThere(location.pathname);

/**
 * Whether the file was only out of reach for a moment, and the next try brings it. Browsers name it in
 * the error's text.
 */
async function wasOutOfReach({ message }: Error): Promise<boolean> {
  const [address] = message.match(/https?:\S+\.(?:js|css)\b/) ?? [];
  return address !== undefined && isThere(address);
}

/** When this page began to reload. What else is missing until then comes with the new one. */
let reloadingSinceMs: number | null = null;
const longestReloadMs = 15_000;

function isReloading(): boolean {
  const sinceMs = reloadingSinceMs === null ? Number.NaN : Date.now() - reloadingSinceMs;
  return sinceMs >= 0 && sinceMs < longestReloadMs;
}

/** Why the page doesn't reload now, in a sentence for the user. */
const holdText = (): TextKey => (reloadHold.get() === "call" ? afterCall : afterWork);

let isWaiting = false;

function recoverLater(): void {
  if (isWaiting) return;
  isWaiting = true;
  whenNothingIsLost(() => {
    isWaiting = false;
    void recoverStaleChunk();
  });
}

/** Does what can be done about stale code now, and says what that was. */
export async function recoverStaleChunk(): Promise<StaleCodeAction> {
  if (isReloading()) return "reload";
  if (!(await canReload())) return "ignore";
  // Parts that failed together ask together.
  if (isReloading()) return "reload";
  const action = staleChunkDecision(Date.now(), lastReload(), reloadHold.get() !== null);
  if (action === "notify") {
    const text = holdText();
    toast(translate(text), { id: text });
    recoverLater();
  }
  if (action !== "reload") return action;
  if (!markReload()) return "ignore";
  reloadingSinceMs = Date.now();
  setTimeout(() => void reloadNewest(), reloadDelayMs);
  return "reload";
}

/** What is done about each failure to load code. */
const recoveries = new WeakMap<Error, Promise<StaleCodeAction>>();

/** Called once: looks after every part of the code that can't be loaded. */
export function watchStaleChunks(): void {
  const recover = async (error: Error): Promise<StaleCodeAction> =>
    (await wasOutOfReach(error)) ? "ignore" : recoverStaleChunk();
  window.addEventListener("vite:preloadError", ({ payload }) => {
    const recovery = recover(payload);
    recoveries.set(payload, recovery);
    void recovery.then((action) => {
      pageLog("web", "warn", "[stale-chunk] preload failed", { action });
    });
  });
}

/** A part of the code can't be had for now. The next try may bring it. */
export class MissingPart extends Error {
  constructor(
    /** Why, in a sentence for the user. */
    readonly text: TextKey,
    cause: unknown,
  ) {
    super("A part of the code can't be loaded", { cause });
  }
}

/**
 * Loads a part of the code that the first screens show; its texts are there. When the page reloads for
 * it the part stays on its way.
 */
export async function loadStartPart<Part>(load: () => Promise<Part>): Promise<Part> {
  try {
    return await load();
  } catch (error) {
    const recovery = error instanceof Error ? recoveries.get(error) : undefined;
    if (!recovery) throw error;
    const action = await recovery;
    if (action === "reload") return new Promise(() => {});
    throw new MissingPart(action === "notify" ? holdText() : "ulmera.errors.network", error);
  }
}

/** Loads any other part of the code, and what it says. */
export const loadPart = <Part>(load: () => Promise<Part>): Promise<Part> =>
  loadStartPart(async () => (await Promise.all([load(), completeTexts()]))[0]);
