/*
 * Follows one value through a sign-in, a sign-out and the sign-in of somebody else.
 */
import { expect, test } from "vitest";
import { clientValue } from "./client-value";
import { clientAtom, type UlmeraClient } from "./current-client";

/**
 * Empty objects will do, as `clientValue` only asks whether there is a client.
 */
const anna = {} as UlmeraClient;
const boris = {} as UlmeraClient;

test("what somebody opened is closed for the next one, and a link waits for who signs in", () => {
  const dialog = clientValue<string | null>(null);
  dialog.set("from the address");
  clientAtom.set(anna);
  expect(dialog.get()).toBe("from the address");
  clientAtom.set(null);
  clientAtom.set(boris);
  expect(dialog.get()).toBeNull();
});
