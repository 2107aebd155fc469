/*
 * Times captureException() against JSON.stringify() of the record it makes, and a breadcrumb on
 * its own. The logger's processor links the two: it keeps the body of the last record, which is
 * parsed for the comparison, and it encodes the record, so that encoding is part of a capture's
 * time. The history has to be filled and a capture made before that parse.
 */
import { LoggerProvider } from "@opentelemetry/sdk-logs";
import { utf8Bytes } from "@/lib/telemetry/bytes";
import { errorClientDefaults } from "@/telemetry/errors/defaults";
import { createClient } from "@/telemetry/errors/error-client";
import { encodeErrorOutboxRecord } from "@/telemetry/outbox/record-codec";
import { clearUpLightly, measure } from "./measure";
import { report } from "./report";

/*
 * What an error report costs whoever makes it, with as much history as it can have: in times of
 * writing its record as JSON, which nobody can do without.
 */

const HISTORY = 1000;
const BREADCRUMBS = 1000;
const CAPTURES = 10;
const RUNS = 21;

let body = "";
const client = createClient({
  ...errorClientDefaults(),
  loggerProvider: new LoggerProvider({
    processors: [
      {
        onEmit(record) {
          body = String(record.body);
          utf8Bytes(encodeErrorOutboxRecord(record));
        },
        forceFlush: async () => {},
        shutdown: async () => {},
      },
    ],
  }),
});
client.registerState("runtime", { read: () => ({ accountId: "anna", active: [] }) });

const remember = (index: number) =>
  client.addBreadcrumb("sync.window.changed", {
    timelineId: `0b1c2d3e-0000-4000-8000-${String(index).padStart(12, "0")}`,
    activeSlice: 0,
    atTail: true,
    messageCount: index,
    lastMsgId: "0b1c2d3e-1111-4000-8000-000000000000",
  });
const timed = (work: () => void): number => {
  const start = performance.now();
  work();
  return performance.now() - start;
};

await measure("a breadcrumb", "µs", () => {
  clearUpLightly();
  const ms = timed(() => {
    for (let index = 0; index < BREADCRUMBS; index++) remember(index);
  });
  // 1,000 breadcrumbs in 2 ms come to 2 µs each.
  return (ms * 1000) / BREADCRUMBS;
});

const capture = () => client.captureException(new Error("it broke"), { groupKey: "bench" });
// Comes before the captures, so that the record in body and the timed reports carry the history.
for (let index = 0; index < HISTORY; index++) remember(index);
// 200 captures here and 200 stringify calls below go untimed, so that the slow first calls of
// either do not count.
for (let index = 0; index < 200; index++) capture();
const record: unknown = JSON.parse(body);
for (let index = 0; index < 200; index++) JSON.stringify(record);
const [captures, ratios]: [number[], number[]] = [[], []];
for (let run = 0; run < RUNS; run++) {
  clearUpLightly();
  const captured = timed(() => {
    for (let index = 0; index < CAPTURES; index++) capture();
  });
  clearUpLightly();
  const written = timed(() => {
    for (let index = 0; index < CAPTURES; index++) JSON.stringify(record);
  });
  captures.push(captured / CAPTURES);
  // Both times are for ten calls, so they can be divided as they are: 3 ms against 2 ms makes 150.
  ratios.push((captured / written) * 100);
}
report("an error report with a full history", "ms", captures);
report("the same, of one JSON.stringify of its record", "%", ratios);
