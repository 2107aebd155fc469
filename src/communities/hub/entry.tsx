/*
 * Puts into the hub slot a page whose screen is imported on demand; until that code has arrived,
 * the same frame stands there with loading rows in it.
 */
import { Suspense } from "react";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import { hubSlot } from "@/shell/slots/hub";
import { LoadingRows } from "@/ui/controls/LoadingRows";
import { HubFrame } from "./HubFrame";

/**
 * Serves both the lazy part and the work done ahead, so both ask for one module.
 */
const loadHub = () => import("./HubScreen");
const LoadedHub = lazyPart(async () => (await loadHub()).HubScreen);

function Hub(props: { onBack?: () => void }) {
  const stillLoading = (
    <HubFrame {...props}>
      <div className="p-2">
        <LoadingRows />
      </div>
    </HubFrame>
  );
  return (
    <Suspense fallback={stillLoading}>
      <LoadedHub {...props} />
    </Suspense>
  );
}

export const brings: Brings = {
  work: [loadAhead(loadHub)],
  offers: [() => hubSlot.fill(Hub)],
};
