import { useEffect } from "react";
import { OneByOne } from "@/lib/one-by-one";
import { pageLog } from "@/telemetry/page-log";
import { historyLayers } from "@/ui/history/history-layers";
import { navigationState } from "../navigation/navigation-state";
import { chatPeek, userPeek } from "../navigation/peeks";
import { rightPanel } from "../navigation/right-panel";
import { addressDialogs } from "./address-dialogs";
import { serializeAppLocation } from "./app-location";
import { APP_ROUTE_ID, type AppRouter } from "./app-route";
import { applyAppLocation } from "./apply-location";
import { readAppLocation } from "./read-location";
import { createRouterSync } from "./router-sync";
import "./shell-dialogs";

/** The router while the signed-in app is on screen; at other times the address isn't ours. */
let mounted: AppRouter | null = null;
/** The entry of the history that was reported last. */
let reported = "";
let lastIndex = -1;

const steps = new OneByOne();

/** One step at a time: the router drops a navigation when the next one begins. */
function enqueue(step: (router: AppRouter) => unknown): void {
  steps
    .run(async () => {
      await new Promise<void>((resolve) => historyLayers.afterBack(resolve));
      if (mounted) await step(mounted);
    })
    // An address that the router refuses, such as "//…", is soon replaced by a good one.
    .catch((error) => pageLog("web", "warn", "[router] step refused", { error: String(error) }));
}

/** Lives as long as the page: it remembers the history that the user will walk back through. */
const routerSync = createRouterSync(
  {
    navigate: (url, { replace, below }) =>
      enqueue((router) => router.navigate(url, { replace, state: { below } })),
    back: () => enqueue(() => historyLayers.backTo(historyIndex() - 1)),
  },
  {
    read: () => serializeAppLocation(readAppLocation()),
    apply: applyAppLocation,
    now: Date.now,
  },
);

/** The place that the router gave the current entry. */
function historyIndex(): number {
  const index: unknown = window.history.state?.idx;
  if (typeof index === "number") return index;
  // A hash that was typed makes an entry without one, behind the one that was shown.
  window.history.replaceState({ ...window.history.state, idx: lastIndex + 1 }, "");
  return lastIndex + 1;
}

function report({ state }: AppRouter): void {
  const { location, navigation, matches, historyAction } = state;
  // The router tells of other pages before it draws them, and of those still on their way.
  if (navigation.state !== "idle" || matches.at(-1)?.route.id !== APP_ROUTE_ID) return;
  const { pathname, search, key, state: kept } = location;
  const index = historyIndex();
  // The router also speaks up for layers, which are entries with the same address.
  const entry = `${index} ${key} ${pathname}${search}`;
  if (entry === reported) return;
  reported = entry;
  const isUncovered = historyAction === "POP" && index === lastIndex;
  lastIndex = index;
  if (isUncovered) routerSync.onUncovered(pathname + search);
  else routerSync.onLocation(pathname + search, index, kept?.below);
}

let isSyncPending = false;

/** Once for all changes of a turn. */
function scheduleSync(): void {
  if (isSyncPending) return;
  isSyncPending = true;
  const run = () => {
    isSyncPending = false;
    if (mounted) routerSync.sync();
  };
  // Of an address that somebody types the layers hear first, and a microtask would come before the
  // router hears of it: what the layers change would be written over it.
  if (window.event?.type === "popstate") setTimeout(run);
  else queueMicrotask(run);
}

/** Keeps the address and the signed-in app alike while the component is on screen. */
export function useRouterSync(router: AppRouter): void {
  useEffect(() => {
    mounted = router;
    const sources = [navigationState, userPeek, chatPeek, rightPanel];
    const states = new Set([...sources, ...addressDialogs().map(({ state }) => state)]);
    const stops = [...states].map((state) => state.listen(scheduleSync));
    stops.push(router.subscribe(() => report(router)));
    window.addEventListener("pointerdown", routerSync.onPress, true);
    stops.push(() => window.removeEventListener("pointerdown", routerSync.onPress, true));
    report(router);
    scheduleSync();
    return () => {
      mounted = null;
      for (const stop of stops) stop();
    };
  }, [router]);
}
