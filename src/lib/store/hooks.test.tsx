// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { expect, test } from "vitest";
import { derived } from "./derived";
import { useDerived, useRow, useValue } from "./hooks";
import { PersistedValue } from "./persisted-value";
import { TableStore } from "./table-store";
import { ValueStore } from "./value-store";

test("a component draws only for what it reads, once after a burst of writes", async () => {
  const table = new TableStore<number>([["a", 1]]);
  let draws = 0;
  const { result } = renderHook(() => {
    draws++;
    // "b" is missing at first, so 0 > 50 gives false; of a burst only the last value, 100, is
    // seen.
    const isLarge = useDerived(() => (table.get("b") ?? 0) > 50, []);
    return [useRow(table, "a"), isLarge];
  });
  const write = (key: string) =>
    act(async () => {
      for (let value = 1; value <= 100; value++) table.setKey(key, value);
      await new Promise((resolve) => setTimeout(resolve, 5));
    });
  await write("z");
  expect(draws).toBe(1);
  await write("b");
  // The row runs from 1 to 100 again, but isLarge is true before the burst and after it.
  await write("b");
  expect([draws, result.current]).toEqual([2, [1, true]]);
});

test("a component that saw what was taken back at once draws again", async () => {
  const isOn = new ValueStore(false);
  const shown = derived(() => isOn.get());
  const { result, rerender } = renderHook(() => useValue(shown));
  isOn.set(true);
  rerender();
  // The value equals the first one drawn, yet the rerender showed true. Change numbers are
  // compared, not values, so the listener is still called.
  isOn.set(false);
  await act(() => new Promise((resolve) => setTimeout(resolve, 5)));
  expect(result.current).toBe(false);
});

test("a persisted value follows other tabs and survives without storage", () => {
  const codec = { parse: (text: string | null) => text !== "false", format: String };
  // The codec takes any text but "false" for true, and null too.
  localStorage.setItem("flag", "no");
  const flag = new PersistedValue<boolean>("flag", codec);
  expect(flag.get()).toBe(true);
  flag.set(false);
  expect(localStorage.getItem("flag")).toBe("false");
  // Sent by hand, as browsers tell only other tabs. Storage still holds "false": true comes from
  // the null in the event.
  window.dispatchEvent(new StorageEvent("storage", { key: "flag", newValue: null }));
  expect(flag.get()).toBe(true);
});
