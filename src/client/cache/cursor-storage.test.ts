/*
 * Checks how CursorStorage spreads its writes over time and what it reads back. A wrapped table
 * write notes the bytes of each write before passing it on, and fake timers let three seconds of
 * moves run step by step. A second storage over the same table then shows what a new start would
 * find.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { OperationTelemetry } from "@/telemetry/operations";
import { CursorStorage } from "./cursor-storage";
import { MemoryStorage } from "./storage";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const at = (place: number) => Uint8Array.of(place % 251, place >> 8);

test("a place that moves costs a small write, once a second, however many there are", async () => {
  const table = new MemoryStorage().table("cursors");
  const written: number[] = [];
  const write: typeof table.write = async (rows) => {
    // A null row deletes a record and counts as zero bytes.
    written.push([...rows.values()].reduce((sum, row) => sum + (row?.length ?? 0), 0));
    await table.write(rows);
  };
  const open = () =>
    new CursorStorage({
      store: { ...table, write },
      namespace: "anna",
      telemetry: new OperationTelemetry(),
    });
  const storage = open();
  const places = new Map(
    Array.from({ length: 5000 }, (_, index) => [`stream ${index}`, at(index)]),
  );
  await storage.save(places);
  // The large record still holds this stream, so its removal must travel as a null in the small
  // one.
  places.delete("stream 7");
  await storage.save(places, new Set(["stream 7"]));
  for (let move = 1; move <= 3000; move++) {
    const stream = `stream ${move % 300}`;
    places.set(stream, at(move));
    await storage.save(places, new Set([stream]));
    await vi.advanceTimersByTimeAsync(1);
  }
  const [first = 0, ...others] = written;
  expect(others).toHaveLength(3);
  expect(Math.max(...others)).toBeLessThan(first / 10);
  await storage.load();
  expect(await open().load()).toEqual(places);
  // The small record already holds 301 changes; 300 more pass the limit of 500, so the large
  // record is written anew.
  for (let stream = 1000; stream < 1300; stream++) {
    places.set(`stream ${stream}`, at(0));
    await storage.save(places, new Set([`stream ${stream}`]));
  }
  expect(await storage.load()).toEqual(places);
});
