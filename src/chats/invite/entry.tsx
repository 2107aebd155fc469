/*
 * Exports the invite card, imported separately and placed without a fallback.
 */
import { PartPlace, startPart } from "@/shell/lazy-part";

const Card = startPart(async () => (await import("./InviteFriendCard")).InviteFriendCard);

export const InviteFriendCard = () => (
  <PartPlace>
    <Card />
  </PartPlace>
);
