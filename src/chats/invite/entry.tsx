import { Suspense } from "react";
import { startPart } from "@/shell/lazy-part";

const Card = startPart(async () => (await import("./InviteFriendCard")).InviteFriendCard);

export const InviteFriendCard = () => (
  <Suspense>
    <Card />
  </Suspense>
);
