import { startPart } from "@/shell/lazy-part";

/** What the first page holds: one of them, as the edition has it. */
export const HomeHub = startPart(async () => (await import("./home/HomeHub")).HomeHub);
export const ActivityHub = startPart(
  async () => (await import("./activity/ActivityHub")).ActivityHub,
);
