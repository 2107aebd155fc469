import { Suspense } from "react";
import { appModeFeatures } from "@/shell/app-mode";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import { hubSlot } from "@/shell/slots/hub";
import { LoadingRows } from "@/ui/controls/LoadingRows";
import { loadCalendar } from "../calendar/entry";
import { loadNewsList } from "../news/entry";
import { HubFrame } from "./HubFrame";

/** With what the page shows at once, so that one needn't wait for the other. */
function loadHub() {
  const loadInside = appModeFeatures.get().hasHubCalendar ? loadCalendar : loadNewsList;
  // Where it is drawn a failure is told.
  void loadInside().catch(() => {});
  return import("./HubScreen");
}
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
