import { Suspense } from "react";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { lazyWork } from "@/shell/lazy-work";

const Card = lazyPart(async () => (await import("./InviteFriendCard")).InviteFriendCard);

export const InviteFriendCard = () => (
  <Suspense>
    <Card />
  </Suspense>
);

export const brings: Brings = {
  work: [
    lazyWork(
      async () => (await import("@/widgets/invite-friend/friend-invites")).watchFriendInvites,
    ),
  ],
};
