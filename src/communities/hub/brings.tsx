import { useEffect, useState } from "react";
import { ulmera } from "@/client/current-client";
import { agendaLoaded } from "@/derived/events/agenda";
import { useRow, useValue } from "@/lib/store/hooks";
import { appModeFeatures } from "@/shell/app-mode";
import type { Brings } from "@/shell/brings";
import { PartPlace, startPart } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import { hubSlot } from "@/shell/slots/hub";
import { cn } from "@/ui/cn";
import { LoadingRows } from "@/ui/controls/LoadingRows";
import { shownWhenSlow } from "@/ui/controls/styles";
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

/** Else the page comes without what is still on its way, which pushes the cards about later. */
const longestWaitMs = 1000;

/** Whether everything is known that the page shows: only after a start there is something to wait for. */
function useIsKnown(): boolean {
  const { users, selfId, loadedLists } = ulmera().stores;
  const { news, notifications } = useValue(loadedLists);
  const isAgendaLoaded = useValue(agendaLoaded);
  const [isOverdue, setOverdue] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setOverdue(true), longestWaitMs);
    return () => clearTimeout(timer);
  }, []);
  const isUserKnown = useRow(users, useValue(selfId)) !== undefined;
  return isUserKnown && (isOverdue || (news && notifications && isAgendaLoaded));
}

function Hub(props: { onBack?: () => void }) {
  const isKnown = useIsKnown();
  const stillLoading = (
    <HubFrame {...props}>
      <div className={cn("p-2", shownWhenSlow)}>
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
