import { Suspense } from "react";
import { lazyPart } from "@/shell/lazy-part";

const Card = lazyPart(async () => (await import("./InviteFriendCard")).InviteFriendCard);

export const InviteFriendCard = () => (
  <Suspense>
    <Card />
  </Suspense>
);
