import { hasDesktopBridge } from "@/lib/desktop";
import { hourMs } from "@/lib/durations";
import { loadNothingAhead } from "@/lib/idle";
import { pageLog } from "@/telemetry/page-log";
import { losesNothing, whenNothingIsLost } from "../reload-hold";

/** A new version comes while nobody looks, never into a call, and never over unsaved work. */
export const pwaUpdateDecision = (
  isPending: boolean,
  isHeld: boolean,
  visibility: DocumentVisibilityState,
): "apply" | "wait" => (isPending && !isHeld && visibility === "hidden" ? "apply" : "wait");

/** Pages stay open for weeks: the browser by itself looks for a new version only when one opens. */
const leastBetweenChecksMs = hourMs;

const takeOver = { type: "SKIP_WAITING" };

/** The worker of a newer version: ready to take over, or at work already. */
let waiting: ServiceWorker | null = null;

/** Somebody waits for the page meanwhile. */
const longestTakeOverMs = 10_000;

/**
 * A request that reaches the older worker just as the next one takes over keeps it at work for five
 * minutes, and the next one waits: so it takes over once the page has asked for nothing for a moment.
 */
const quietMs = 1000;
let lastRequestAt = 0;
let nextTry: ReturnType<typeof setTimeout> | undefined;

function watchRequests(): void {
  const note = () => {
    lastRequestAt = performance.now();
  };
  note();
  new PerformanceObserver(note).observe({ type: "resource" });
}

/** Files of this version may be gone before the worker of the next one is there. */
async function letNewestTakeOver(): Promise<void> {
  const registration = await navigator.serviceWorker?.getRegistration();
  // Whoever came for the first time has a page without a worker; the next one has it all the same.
  if (!registration?.active) return;
  // Without a connection there is nothing new.
  await registration.update().catch(() => {});
  const worker = registration.installing ?? registration.waiting;
  if (!worker) return;
  const isAtWork = new Promise<void>((resolve) => {
    const follow = () => {
      if (worker.state === "installed") worker.postMessage(takeOver);
      if (worker.state === "activated" || worker.state === "redundant") resolve();
    };
    worker.addEventListener("statechange", follow);
    follow();
  });
  await isAtWork;
}

/**
 * Loads the page anew, in its newest version. Where the user asks for it, the browser asks them about
 * what would be lost.
 */
export async function reloadNewest({ isAskedFor = false } = {}): Promise<void> {
  const isLate = new Promise((resolve) => {
    setTimeout(resolve, longestTakeOverMs);
  });
  await Promise.race([letNewestTakeOver(), isLate]);
  if (isAskedFor) location.reload();
  // Somebody may have begun something meanwhile.
  else whenNothingIsLost(() => location.reload());
}

/** Taking over is told in several ways, and a page that reloads while it reloads may crash. */
let isReloading = false;

function applyWhenUnseen(): void {
  if (isReloading) return;
  if (pwaUpdateDecision(waiting !== null, !losesNothing.get(), document.visibilityState) === "wait")
    return;
  clearTimeout(nextTry);
  const quietInMs = lastRequestAt + quietMs - performance.now();
  if (waiting?.state === "installed" && quietInMs > 0) {
    nextTry = setTimeout(applyWhenUnseen, quietInMs);
    return;
  }
  pageLog("pwa", "info", "[pwa] applying pending update in background");
  // An older worker may be busy for minutes. Somebody may look again by then: that is asked anew.
  if (waiting?.state === "installed") {
    waiting.postMessage(takeOver);
    return;
  }
  isReloading = true;
  location.reload();
}

function follow(registration: ServiceWorkerRegistration): void {
  const offer = (worker: ServiceWorker | null) => {
    if (!waiting) {
      loadNothingAhead();
      watchRequests();
    }
    waiting = worker;
    applyWhenUnseen();
  };
  const followNewer = () => {
    const newer = registration.installing ?? registration.waiting;
    // The first version of all has nobody to take over from.
    if (!newer || !registration.active) return;
    const follow = () => {
      // It may take over for another tab: what this one shows is old then.
      if (newer.state === "installed" || newer.state === "activated") offer(newer);
    };
    newer.addEventListener("statechange", follow);
    follow();
  };
  // On a slow machine the browser may have found it before the page came to ask.
  followNewer();
  registration.addEventListener("updatefound", followNewer);
  // It was at work already before the page came to ask.
  navigator.serviceWorker.addEventListener("controllerchange", () =>
    offer(navigator.serviceWorker.controller),
  );
  losesNothing.listen(applyWhenUnseen);
  let lastCheck = Date.now();
  document.addEventListener("visibilitychange", () => {
    applyWhenUnseen();
    if (Date.now() - lastCheck < leastBetweenChecksMs) return;
    lastCheck = Date.now();
    // Without a connection there is nothing new.
    registration.update().catch(() => {});
  });
}

/** Somebody pressed a notification that the worker shows for the page. */
function followNotifications(): void {
  navigator.serviceWorker.addEventListener("message", ({ data }) => {
    if (data?.type === "OPEN_ROUTE") location.hash = data.route;
  });
}

/** Lets the page open without a connection, and bring itself up to date. */
export async function registerServiceWorker(): Promise<void> {
  if (!isSecureContext || !("serviceWorker" in navigator) || hasDesktopBridge) return;
  if (import.meta.env.DEV) return;
  followNotifications();
  try {
    follow(await navigator.serviceWorker.register("./sw.js", { updateViaCache: "none" }));
  } catch (error) {
    pageLog("pwa", "warn", "[pwa] service worker registration failed", { error: String(error) });
  }
}
