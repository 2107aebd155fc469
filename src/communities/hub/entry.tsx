import { appModeFeatures } from "@/shell/app-mode";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import { hubSlot } from "@/shell/slots/hub";

const loadHub = () => import("./HubScreen");
const Hub = lazyPart(async () => (await loadHub()).HubScreen);

/** Only companies have a first page so far. */
function fillForCompanies() {
  let empty = () => {};
  const follow = () => {
    empty();
    empty = appModeFeatures.get().hasHubCalendar ? hubSlot.fill(Hub) : () => {};
  };
  follow();
  const stop = appModeFeatures.listen(follow);
  return () => {
    stop();
    empty();
  };
}

export const brings: Brings = { work: [loadAhead(loadHub)], offers: [fillForCompanies] };
