import type { ClientWork } from "@/client/tasks/client-work";
import { profilePeekUserId } from "@/derived/people/profile-peek";
import { uuidToString } from "@/schema/ids";
import { pageLog } from "@/telemetry/page-log";

/** Loads people of whom only the id is known: that of the open profile, and blocked ones. */
export const watchKnownUsers: ClientWork = ({ stores, users }) => {
  const asked = new Set<string>();

  const load = async (ids: readonly (string | null)[]) => {
    const userIds = ids
      .filter((id) => id !== null)
      .filter((id) => !asked.has(id) && !stores.users.has(id));
    if (userIds.length === 0) return;
    for (const id of userIds) asked.add(id);
    try {
      await users.getUsers(userIds);
    } catch (error) {
      // The next change asks again.
      for (const id of userIds) asked.delete(id);
      pageLog("web", "error", "[known-users] getUsers failed", { error: String(error) });
    }
  };

  const stops = [
    profilePeekUserId.subscribe((userId) => void load([userId])),
    stores.blocks.subscribe((blocks) => {
      void load([...blocks.values()].map(({ blockedUserId }) => uuidToString(blockedUserId)));
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
};
