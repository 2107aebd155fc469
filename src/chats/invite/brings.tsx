/*
 * Adds the watcher of friend invites to the shell's work, imported on demand.
 */
import type { Brings } from "@/shell/brings";
import { lazyWork } from "@/shell/lazy-work";

export const brings: Brings = {
  work: [
    lazyWork(
      async () => (await import("@/widgets/invite-friend/friend-invites")).watchFriendInvites,
    ),
  ],
};
