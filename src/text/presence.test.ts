/*
 * Checks the texts and dots of presence against generated messages in English. The clock is passed
 * in as a number, so expiry doesn't depend on when the tests run.
 */
import { create } from "@bufbuild/protobuf";
import { PresenceMode, UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { PresenceSchema } from "@proto/ulmera/v1/events/ephemeral_pb";
import { expect, test } from "vitest";
import { setLanguage } from "@/i18n/i18n";
import { activeCustomStatus, lastSeenText, presenceDotState } from "./presence";

test("online wins over the last time, the dot shows the mode", async () => {
  await setLanguage("en");
  const online = create(PresenceSchema, { isOnline: true, lastSeenAtMs: 1n });
  expect([lastSeenText(online), lastSeenText(undefined)]).toEqual(["online", "last seen recently"]);
  const dots = [PresenceMode.AUTO, PresenceMode.AWAY, PresenceMode.DND].map((presenceMode) =>
    presenceDotState(online, create(UserSchema, { presenceMode })),
  );
  expect(dots).toEqual(["online", "away", "busy"]);
  // An empty presence counts as offline, so no dot appears whatever the user's mode.
  expect(presenceDotState(create(PresenceSchema), create(UserSchema))).toBeNull();
});

// The time is 1000 for each row. An expiry of 0 means none, 1000 has already passed because the
// comparison includes equality, and 1001 still leaves the status active.
test.each([
  [{}, null],
  [{ statusEmoji: "🌴" }, { emoji: "🌴", text: "" }],
  [
    { statusText: "away", statusExpiresAtMs: 0n },
    { emoji: "", text: "away" },
  ],
  [{ statusText: "away", statusExpiresAtMs: 1000n }, null],
  [
    { statusText: "away", statusExpiresAtMs: 1001n },
    { emoji: "", text: "away" },
  ],
])("the custom status of %o", (user, expected) => {
  expect(activeCustomStatus(create(UserSchema, user), 1000)).toEqual(expected);
});
