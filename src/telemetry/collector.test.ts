/*
 * Drives an exporter through prepared answers under fake time and counts how often it asks. `open`
 * begins one export at once, whose result stays undefined until the exporter is done. Pauses end
 * only when a test advances the clock or hurries.
 */
import type { ExportResult } from "@opentelemetry/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type CollectorAnswer, CollectorExporter } from "./collector";

let answers: CollectorAnswer[];
let asked: number;
beforeEach(() => {
  vi.useFakeTimers();
  asked = 0;
});
afterEach(() => void vi.useRealTimers());

const said = (status: number, retryAfter: string | null = null) => ({ status, retryAfter });

function open(triesAgain = true) {
  const exporter = new CollectorExporter<string>({
    url: "https://collector.test/v1/logs",
    encode: (text) => new TextEncoder().encode(text),
    triesAgain,
    post: async () => answers[asked++] ?? null,
  });
  let result: ExportResult | undefined;
  exporter.export("it broke", (ended) => {
    result = ended;
  });
  return { exporter, result: () => result };
}
const settle = () => vi.advanceTimersByTimeAsync(0);

test("whoever hurries waits for no pause, nor for one that would begin only then", async () => {
  answers = [said(503, "5"), null, said(200)];
  const { exporter, result } = open();
  await settle();
  expect(asked).toBe(1);
  exporter.hurry();
  // The first call ends the pause of 5 seconds and this one finds none. Both count before the next
  // try, so the null after it gets its full pause, 1200 to 1800 ms.
  exporter.hurry();
  await settle();
  expect(asked).toBe(2);
  await vi.advanceTimersByTimeAsync(2000);
  expect(result()).toEqual({ code: 0 });

  asked = 0;
  answers = [said(503), said(200)];
  const early = open();
  // The first try is still under way, so the 503 that it brings is followed by no pause.
  early.exporter.hurry();
  await settle();
  expect(early.result()).toEqual({ code: 0 });
});

// Being asked to wait 60 seconds exceeds the 10 that tries may take, so it fails at once.
test.each([
  ["busy, then there again", [said(429), null, said(200)], true, 3, 0, undefined],
  ["busy for longer than anybody waits", [said(503, "60")], true, 1, 1, 503],
  ["never going to take it", [said(400)], true, 1, 1, 400],
  ["busy, and the records are kept elsewhere", [said(503)], false, 1, 1, 503],
])("a collector that is %s", async (_, given, triesAgain, times, code, status) => {
  answers = given;
  const { result } = open(triesAgain);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(asked).toBe(times);
  expect(result()?.code).toBe(code);
  expect((result()?.error as { code?: number } | undefined)?.code).toBe(status);
});
