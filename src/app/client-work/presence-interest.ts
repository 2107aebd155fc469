/*
 * Turns what two stores say about the user on screen into presence interests, each under a scope
 * of its own, so that one never overwrites the other. Stopping ends the subscriptions first and
 * then withdraws the interests.
 */
import type { ClientWork } from "@/client/tasks/client-work";
import { profilePeekUserId } from "@/derived/people/profile-peek";
import { uuidToString } from "@/schema/ids";
import { userPeek } from "@/shell/navigation/peeks";

/** Asks for the presence of people who are on screen without a chat of theirs. */
export const watchPresenceInterest: ClientWork = ({ presence }) => {
  const lastKeys = new Map<string, string>();
  const show = (scope: string, userIds: readonly (string | null)[]) => {
    const ids = userIds.filter((id) => id !== null);
    const key = ids.toSorted().join(",");
    // A scope not seen yet counts as empty, so a null profile at the start sends nothing. Sorting
    // makes the same people in another order the same key.
    if (key === (lastKeys.get(scope) ?? "")) return;
    lastKeys.set(scope, key);
    presence.setInterest(scope, ids);
  };
  const stops = [
    profilePeekUserId.subscribe((userId) => show("profile", [userId])),
    userPeek.subscribe((peek) => show("peek", [uuidToString(peek?.user.id)])),
  ];
  return () => {
    for (const stop of stops) stop();
    for (const scope of lastKeys.keys()) presence.setInterest(scope, []);
  };
};
