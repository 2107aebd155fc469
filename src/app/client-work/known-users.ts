import { toast } from "sonner";
import { keepTrying } from "@/client/keep-trying";
import type { ClientWork } from "@/client/tasks/client-work";
import { closeProfilePeek, profilePeekUserId } from "@/derived/people/profile-peek";
import { translate } from "@/i18n/i18n";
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
      logFailure(error);
    }
  };

  let looks = 0;
  /** A link may name nobody, and after a reload the card may be there before the line. */
  const show = async (userId: string | null) => {
    const look = ++looks;
    if (userId === null || stores.users.has(userId)) return;
    let isNobody = true;
    let hasFailed = false;
    const find = async () => {
      try {
        isNobody = (await users.getUsers([userId])).length === 0;
      } catch (error) {
        // Once is enough for as long as there is no line.
        if (!hasFailed) logFailure(error);
        hasFailed = true;
        throw error;
      }
    };
    const isShown = () => look === looks && !stores.users.has(userId);
    await keepTrying(find, isShown);
    if (!isNobody || !isShown()) return;
    closeProfilePeek();
    toast.error(translate("ulmera.left.joinLink.invalid"));
  };

  const stops = [
    profilePeekUserId.subscribe((userId) => void show(userId)),
    stores.blocks.subscribe((blocks) => {
      void load([...blocks.values()].map(({ blockedUserId }) => uuidToString(blockedUserId)));
    }),
    () => ++looks,
  ];
  return () => {
    for (const stop of stops) stop();
  };
};

const logFailure = (error: unknown) =>
  pageLog("web", "error", "[known-users] getUsers failed", { error: String(error) });
