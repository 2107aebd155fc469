import { toast } from "sonner";
import { completeTexts, translate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import { SingleFlight } from "@/lib/single-flight";
import { tabTexts } from "@/lib/store/kept-texts";
import { setCodeLoader } from "@/lib/wanted-code";
import { pageLog } from "@/telemetry/page-log";
import { canReload, isThere } from "./reachable";
import { reloadHold, whenNothingIsLost } from "./reload-hold";
import { reloadNewest } from "./web-app/updates";

/**
 * The code of a page gets stale when a newer build replaces its files: parts that load on first use
 * are gone then, and only a reload helps. It never comes during a call, over unsaved work or while
 * somebody types, and never twice in a row.
 * Without a connection those parts can't be had either, but a reload would lose the page.
 */
export type StaleCodeAction = "notify" | "ignore" | "reload";

const markerKey = "ulmera:stale-chunk-reload-at";
const afterCall = "ulmera.app.updateReloadAfterCall";
const afterWork = "ulmera.app.updateReloadAfterWork";
const leastBetweenReloadsMs = 60_000;
/** Lets what is being written to the disk get there. */
const reloadDelayMs = 800;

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

/** A part that can't be had: how the code that asks for it reads, which names its file. */
type Missed = { readonly part: string; readonly isReplaced: boolean };

const missedKey = "ulmera:stale-chunk-parts";

/**
 * The parts for which this page and those right before it began anew. Another reload wouldn't bring
 * them either, and there would be no end to it.
 */
const begunAnewFor: ReadonlySet<string> = new Set(tabTexts.read(missedKey)?.split("\n"));
tabTexts.write(missedKey, null);
const missedSince = new Set<string>();

/** Parts whose file this page has found gone. When it is there again, the next page does bring them. */
const foundGone = new Set<string>();

function isInVain({ part, isReplaced }: Missed): boolean {
  if (isReplaced) foundGone.add(part);
  return begunAnewFor.has(part) && (isReplaced || !foundGone.has(part));
}

function noteMissed({ part }: Missed): void {
  missedSince.add(part);
  tabTexts.write(missedKey, [...begunAnewFor, ...missedSince].join("\n"));
}

/** When this page began to reload. What else is missing until then comes with the new one. */
let reloadingSinceMs: number | null = null;
const longestReloadMs = 15_000;

function isReloading(): boolean {
  const sinceMs = reloadingSinceMs === null ? Number.NaN : Date.now() - reloadingSinceMs;
  return sinceMs >= 0 && sinceMs < longestReloadMs;
}

/** Why the page doesn't reload now, in a sentence for the user. */
function holdText(isReplaced = true): TextKey {
  if (reloadHold.get() === "call") return isReplaced ? afterCall : "ulmera.app.partAfterCall";
  return isReplaced ? afterWork : "ulmera.app.partAfterReload";
}

let isWaiting = false;

function recoverLater(missed?: Missed): void {
  if (isWaiting) return;
  isWaiting = true;
  const text = holdText(missed?.isReplaced);
  toast(translate(text), { id: text });
  whenNothingIsLost(() => {
    isWaiting = false;
    void recoverStaleChunk(missed);
  });
}

/** Does what can be done about stale code now, and says what that was. */
export async function recoverStaleChunk(missed?: Missed): Promise<StaleCodeAction> {
  if (!isReloading() && !(await canReload())) return "ignore";
  if (missed && isInVain(missed)) return "ignore";
  // Parts that failed together ask together.
  if (!isReloading()) {
    // A file that is there comes with the next page: that need not wait for others that stay away.
    const lastReloadMs = missed && !missed.isReplaced ? null : lastReload();
    const action = staleChunkDecision(Date.now(), lastReloadMs, reloadHold.get() !== null);
    if (action === "notify") recoverLater(missed);
    if (action !== "reload") return action;
    if (!markReload()) return "ignore";
    reloadingSinceMs = Date.now();
    setTimeout(() => whenNothingIsLost(() => void reloadNewest()), reloadDelayMs);
  }
  if (missed) noteMissed(missed);
  return "reload";
}

/** What the browser has said of files that it couldn't load. */
const loadFailures = new WeakSet<Error>();

/** Links load the files of a part before it is asked for: those that failed. */
const deadFiles = new Set<string>();
const fetches = new SingleFlight<void>();
const longestFetchMs = 15_000;

async function fetchAnew(file: string): Promise<void> {
  const signal = AbortSignal.timeout(longestFetchMs);
  const response = await fetch(file, { cache: "reload", signal });
  // Only a whole file takes the place of the failure.
  await response.arrayBuffer();
  if (response.ok) deadFiles.delete(file);
}

/**
 * Safari goes on failing a file that failed once, on the next pages too, until somebody fetches it past
 * what it remembers.
 */
async function fetchDeadFiles(): Promise<void> {
  // What can't be had fails once more when the part is tried again, which tells why.
  await Promise.allSettled([...deadFiles].map((file) => fetches.run(file, () => fetchAnew(file))));
}

/** Called once: from then on it is known which errors are about code that can't be loaded. */
export function watchStaleChunks(): void {
  window.addEventListener("vite:preloadError", ({ payload }) => loadFailures.add(payload));
  const noteDead = ({ target }: Event) => {
    if (target instanceof HTMLLinkElement) deadFiles.add(target.href);
  };
  window.addEventListener("error", noteDead, { capture: true });
  setCodeLoader(loadStartPart);
}

const isLoadFailure = (error: unknown): error is Error =>
  error instanceof Error && loadFailures.has(error);

/** Safari doesn't say which file it couldn't load; the code that asked for it does. */
function addressOf({ message }: Error, part: string): string | undefined {
  const [address] = message.match(/https?:\S+\.(?:js|css)\b/) ?? [];
  const [name] = part.match(/[\w-]+\.js\b/) ?? [];
  return address ?? (name && new URL(name, import.meta.url).href);
}

/** A part of the code can't be had for now. */
export class MissingPart extends Error {
  constructor(
    /** Why, in a sentence for the user. */
    readonly text: TextKey,
    /** What the user can do about it: during a call, wait. */
    readonly remedy: "retry" | "reload" | null,
    cause: unknown,
  ) {
    super("A part of the code can't be loaded", { cause });
  }
}

/**
 * What becomes of a part that somebody waits for and that the browser couldn't load. Most browsers never
 * ask again for a file that failed once, nor for what needs it, until the page begins anew.
 */
async function recoverPart<Part>(load: () => Promise<Part>, part: string, cause: Error) {
  const needLine = async () => {
    if (!(await canReload())) throw new MissingPart("ulmera.errors.network", "retry", cause);
  };
  await needLine();
  await fetchDeadFiles();
  try {
    return await load();
  } catch (error) {
    if (!isLoadFailure(error)) throw error;
  }
  const address = addressOf(cause, part);
  const isReplaced = address !== undefined && !(await isThere(address));
  // A line that comes and goes says nothing of the file.
  await needLine();
  const action = await recoverStaleChunk({ part, isReplaced });
  pageLog("web", "warn", "[stale-chunk] preload failed", { action });
  // It stays on its way until the page reloads.
  if (action === "reload") return new Promise<Part>(() => {});
  if (action === "ignore") throw new MissingPart("ulmera.app.partAfterReload", "reload", cause);
  const remedy = reloadHold.get() === "call" ? null : "reload";
  throw new MissingPart(holdText(isReplaced), remedy, cause);
}

async function loadWanted<Part>(load: () => Promise<Part>, part: string): Promise<Part> {
  try {
    return await load();
  } catch (error) {
    if (!isLoadFailure(error)) throw error;
    return recoverPart(load, part, error);
  }
}

/** Loads a part of the code that the first screens show; its texts are there. */
export const loadStartPart = <Part>(load: () => Promise<Part>): Promise<Part> =>
  loadWanted(load, String(load));

/** Loads any other part of the code, and what it says. */
export const loadPart = <Part>(load: () => Promise<Part>): Promise<Part> =>
  loadWanted(() => withTexts(load), String(load));

/** The same for a part that nobody waits for: a failure is no reason to do anything. */
export const withTexts = async <Part>(load: () => Promise<Part>): Promise<Part> =>
  (await Promise.all([load(), completeTexts()]))[0];
