import { ulmera } from "@/client/current-client";
import { useRow, useValue } from "@/lib/store/hooks";
import { appModeFeatures } from "@/shell/app-mode";
import type { Brings } from "@/shell/brings";
import { PartPlace, startPart } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import { hubSlot } from "@/shell/slots/hub";
import { LoadingRows } from "@/ui/controls/LoadingRows";
import { HubCalendar } from "../calendar/entry";
import { NewsList } from "../news/entry";
import { HubFrame } from "./HubFrame";
import { ActivityHub, HomeHub } from "./halves";

/** Comes with what it shows at once, so that one needn't wait for the other. */
const LoadedHub = startPart(async () => {
  const { hasHubCalendar } = appModeFeatures.get();
  const parts = hasHubCalendar ? [HomeHub, HubCalendar] : [ActivityHub, NewsList];
  // Where it is drawn a failure is told.
  const inside = Promise.allSettled(parts.map((part) => part.load()));
  const { HubScreen } = await import("./HubScreen");
  await inside;
  return HubScreen;
});

function Hub(props: { onBack?: () => void }) {
  const { users, selfId } = ulmera().stores;
  const isKnown = useRow(users, useValue(selfId)) !== undefined;
  const stillLoading = (
    <HubFrame {...props}>
      <div className="p-2">
        <LoadingRows />
      </div>
    </HubFrame>
  );
  // After a reload the page comes before what stands on it.
  if (!isKnown) return stillLoading;
  return (
    <PartPlace fallback={stillLoading}>
      <LoadedHub {...props} />
    </PartPlace>
  );
}

export const brings: Brings = {
  work: [loadAhead(LoadedHub)],
  offers: [() => hubSlot.fill(Hub)],
};
