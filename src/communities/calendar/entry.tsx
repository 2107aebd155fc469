import { lazyPart } from "@/shell/lazy-part";

export const loadCalendar = () => import("./HubCalendar");
/** Stands in a `Suspense`. */
export const HubCalendar = lazyPart(async () => (await loadCalendar()).HubCalendar);
