import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import { hubSlot } from "@/shell/slots/hub";

const loadHub = () => import("./HubScreen");
const Hub = lazyPart(async () => (await loadHub()).HubScreen);

export const brings: Brings = {
  work: [loadAhead(loadHub)],
  offers: [() => hubSlot.fill(Hub)],
};
