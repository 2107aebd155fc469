/*
 * Shows at most five pictures of the invitees with their number in words, or a note about inviting
 * later when there are none.
 */
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { AvatarStack } from "@/ui/peer/AvatarStack";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import type { NewChatKind } from "./kinds";

const mostPictures = 5;

type Props = { kind: NewChatKind; invitees: readonly User[] };

/** Who will be invited. */
export function InviteeStrip({ kind, invitees }: Props) {
  const translate = useTranslate();
  const count = invitees.length;
  // Only a channel counts subscribers; groups and forums count members.
  const counted = kind === "channel" ? "subscribersCount" : "membersCount";
  // With 7 invitees five pictures are drawn and more is 2; with 3 it is -2, so AvatarStack gets
  // zero or less whenever all fit.
  return (
    <div className="flex min-h-6 items-center gap-2.5 text-[0.8125rem] text-muted-foreground">
      {count > 0 && (
        <AvatarStack more={count - mostPictures}>
          {invitees.slice(0, mostPictures).map((user) => (
            <UserAvatar key={uuidToString(user.id)} user={user} size="xs" />
          ))}
        </AvatarStack>
      )}
      <span>
        {count > 0
          ? translate(`ulmera.left.createPeer.${counted}`, { count })
          : translate("ulmera.left.createPeer.inviteLater")}
      </span>
    </div>
  );
}
