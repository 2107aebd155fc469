import { isInCallStore } from "@/derived/calls/is-in-call";
import { hasDesktopBridge } from "@/lib/desktop";
import { pageLog } from "@/telemetry/page-log";

/** A new version comes while nobody looks, and never into a call. */
export const pwaUpdateDecision = (
  isPending: boolean,
  isInCall: boolean,
  visibility: DocumentVisibilityState,
): "apply" | "wait" => (isPending && !isInCall && visibility === "hidden" ? "apply" : "wait");

/** Pages stay open for weeks: the browser by itself looks for a new version only when one opens. */
const leastBetweenChecksMs = 60 * 60 * 1000;

const takeOver = { type: "SKIP_WAITING" };

/** The worker of a newer version: ready to take over, or at work already. */
let waiting: ServiceWorker | null = null;

/** Somebody waits for the page meanwhile. */
const longestTakeOverMs = 10_000;

/** Files of this version may be gone before the worker of the next one is there. */
async function letNewestTakeOver(): Promise<void> {
  const workers = navigator.serviceWorker;
  const registration = await workers?.getRegistration();
  if (!registration || !workers.controller) return;
  // Without a connection there is nothing new.
  await registration.update().catch(() => {});
  const worker = registration.installing ?? registration.waiting;
  if (worker?.state === "installing") {
    await new Promise((resolve) => {
      worker.addEventListener("statechange", resolve, { once: true });
    });
  }
  // Another tab may have let it take over already: nothing more comes of waiting for it.
  if (worker?.state !== "installed") return;
  const hasTakenOver = new Promise((resolve) => {
    workers.addEventListener("controllerchange", resolve, { once: true });
  });
  worker.postMessage(takeOver);
  await hasTakenOver;
}

/** Loads the page anew, in its newest version. */
export async function reloadNewest(): Promise<void> {
  const isLate = new Promise((resolve) => {
    setTimeout(resolve, longestTakeOverMs);
  });
  await Promise.race([letNewestTakeOver(), isLate]);
  location.reload();
}

function applyWhenUnseen(): void {
  const isInCall = isInCallStore.get();
  if (pwaUpdateDecision(waiting !== null, isInCall, document.visibilityState) === "wait") return;
  pageLog("pwa", "info", "[pwa] applying pending update in background");
  // An older worker may be busy for minutes. Somebody may look again by then: that is asked anew.
  if (waiting?.state === "installed") waiting.postMessage(takeOver);
  else location.reload();
}

function follow(registration: ServiceWorkerRegistration): void {
  const offer = (worker: ServiceWorker | null) => {
    // The first version of all has nobody to take over from.
    if (!worker || !navigator.serviceWorker.controller) return;
    waiting = worker;
    applyWhenUnseen();
  };
  const followInstalling = () => {
    const { installing } = registration;
    installing?.addEventListener("statechange", () => {
      if (installing.state === "installed") offer(installing);
    });
  };
  offer(registration.waiting);
  // On a slow machine the browser may have found it before the page came to ask.
  followInstalling();
  registration.addEventListener("updatefound", followInstalling);
  // It has taken over, perhaps for another tab: what this one shows is old.
  navigator.serviceWorker.addEventListener("controllerchange", () =>
    offer(navigator.serviceWorker.controller),
  );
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
