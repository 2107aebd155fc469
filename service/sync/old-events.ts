import { dayMs } from "@/lib/durations";
import type { DueJob } from "../core/due-work";
import type { Engine } from "../core/engine";

/** A page that was away for less goes on where it stopped. */
const KEPT_MS = 60 * dayMs;

/** When the logs are shortened next; one row. */
export const oldEventsLayout = `
  CREATE TABLE shortening (atMs INTEGER);
  INSERT INTO shortening (atMs) VALUES (0);
`;

/** Once a day forgets what happened long ago: the state tells how everything is now. */
export const oldEvents = ({ database, log }: Engine): DueJob => ({
  next: () => database.one<{ atMs: number }>("SELECT atMs FROM shortening")?.atMs ?? null,
  run(now) {
    database.run("UPDATE shortening SET atMs = ?", now + dayMs);
    return log.forgetBefore(now - KEPT_MS);
  },
});
