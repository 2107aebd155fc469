import { lazyPart } from "@/shell/lazy-part";

/** Stands in a `Suspense`. */
export const HubCalendar = lazyPart(async () => (await import("./HubCalendar")).HubCalendar);
