/*
 * Checks both ways to ask for the page's client, with and without one.
 */
import { expect, test } from "vitest";
import { clientAtom, type UlmeraClient, ulmera, ulmeraOrNull } from "./current-client";

test("there is one client, and asking for it without one says so", () => {
  expect(() => ulmera()).toThrow("ulmera(): клиент не инициализирован (разлогинен?)");
  expect(ulmeraOrNull()).toBeNull();
  const client = {} as UlmeraClient;
  clientAtom.set(client);
  expect([ulmera(), ulmeraOrNull()]).toEqual([client, client]);
  // The atom outlives the test, so it is emptied again.
  clientAtom.set(null);
});
