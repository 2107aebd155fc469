/*
 * Checks which sentence notify hands to the error toast for a rejected message and for both
 * reasons that end a session.
 */
import { toast } from "sonner";
import { expect, test, vi } from "vitest";
import type { ClientNotice } from "@/client/tasks/notices";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { notify } from "./notify";

const error = new UlmeraError(StatusCode.Internal, "");

test.each<[string, ClientNotice]>([
  ["Couldn't send the message.", { kind: "messageRejected", randomId: "1", error }],
  ["Session expired — sign in again", { kind: "sessionEnded", reason: "rejected" }],
  ["This device’s session was ended — sign in again", { kind: "sessionEnded", reason: "revoked" }],
])("the user reads: %s", (text, notice) => {
  const show = vi.spyOn(toast, "error").mockReturnValue("");
  notify(notice);
  // Compares the whole argument list of the latest call, so an options object passed beside the
  // text would fail too.
  expect(show.mock.lastCall).toEqual([text]);
});
