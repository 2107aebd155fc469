import type { Brings } from "@/shell/brings";
import { watchFriendInvites } from "@/widgets/invite-friend/friend-invites";

export { InviteFriendCard } from "./InviteFriendCard";

export const brings: Brings = { work: [watchFriendInvites] };
