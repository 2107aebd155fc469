import { startPart } from "@/shell/lazy-part";

/** Stands in a `Suspense`. */
export const HubCalendar = startPart(async () => (await import("./HubCalendar")).HubCalendar);
