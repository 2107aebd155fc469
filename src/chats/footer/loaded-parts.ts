import { lazyPart } from "@/shell/lazy-part";

export const StatusEditor = lazyPart(async () => (await import("./StatusEditor")).StatusEditor);

/** Only the desktop app knows what runs beside it. */
export const RunningGames = lazyPart(async () => (await import("./RunningGames")).RunningGames);
