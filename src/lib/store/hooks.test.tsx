// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { expect, test } from "vitest";
import { useDerived, useRow, useRows } from "./hooks";
import { PersistedValue } from "./persisted-value";
import { TableStore } from "./table-store";

test("a component wakes only for the rows it reads", () => {
  const table = new TableStore<string>([["a", "1"]]);
  let draws = 0;
  const { result } = renderHook(() => {
    draws++;
    return [useRow(table, "a"), useRows(table, ["a", "b"])] as const;
  });
  const before = result.current[1];
  act(() => table.setKey("z", "other"));
  expect(draws).toBe(1);
  act(() => table.setKey("b", "2"));
  expect(result.current).toEqual(["1", ["1", "2"]]);
  expect(result.current[1]).not.toBe(before);
});

test("a derived value is computed once after a burst of writes", async () => {
  const table = new TableStore<number>();
  let computed = 0;
  const { result } = renderHook(() =>
    useDerived([table], () => {
      computed++;
      return [...table.values()].reduce((sum, value) => sum + value, 0);
    }),
  );
  const atStart = computed;
  await act(async () => {
    for (let index = 1; index <= 100; index++) table.setKey(`${index}`, index);
    await new Promise((resolve) => setTimeout(resolve, 5));
  });
  expect(result.current).toBe(5050);
  expect(computed - atStart).toBeLessThan(10);
});

test("a persisted value follows other tabs and survives without storage", () => {
  const codec = { parse: (text: string | null) => text !== "false", format: String };
  localStorage.setItem("flag", "no");
  const flag = new PersistedValue<boolean>("flag", codec);
  expect(flag.get()).toBe(true);
  flag.set(false);
  expect(localStorage.getItem("flag")).toBe("false");
  window.dispatchEvent(new StorageEvent("storage", { key: "flag", newValue: null }));
  expect(flag.get()).toBe(true);
});
