/*
 * Draws the cards for a person, a chat and a call that a link led to, on a common layout. Person
 * and chat share OpenButton, which looks the handle up again and calls `onDone` when that really
 * led somewhere. The call card keeps no state: its busy flag and its way to join come from the
 * caller. A mounted person card also registers interest in that person's presence, and withdraws
 * it when it goes.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { User, UserRelation } from "@proto/ulmera/v1/domain/user_pb";
import { Phone } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { findByHandle } from "@/shell/links/open-link";
import { Button } from "@/ui/controls/Button";
import { ChatPhotoAvatar } from "@/ui/peer/ChatAvatar";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";

type CardProps = { picture: ReactNode; name: ReactNode; line: ReactNode; children: ReactNode };

/**
 * The text column needs `min-w-0`: a flex item doesn't shrink below its content by default, and a
 * long name would push past the edge instead of being cut.
 */
const LinkCard = ({ picture, name, line, children }: CardProps) => (
  <div className="flex flex-col gap-3 rounded-2xl p-3.5 inset-ring-1 inset-ring-border-strong">
    <div className="flex items-center gap-3">
      {picture}
      <div className="flex min-w-0 flex-1 flex-col">
        <span className="truncate font-semibold text-base">{name}</span>
        <span className="truncate text-muted-foreground text-xs">{line}</span>
      </div>
    </div>
    {children}
  </div>
);

type OpenProps = { handle: string; disabled?: boolean; onDone: () => void };

/** Asks once more who has the handle: what was found may be old. */
function OpenButton({ handle, disabled, onDone }: OpenProps) {
  const translate = useTranslate();
  const [isBusy, setBusy] = useState(false);
  const open = async () => {
    setBusy(true);
    // Gives a function that does the opening, or nothing when the handle leads nowhere. Both a
    // missing function and any result but "navigated" end in the toast below.
    const show = await findByHandle(handle);
    // Both are one step: Back doesn't return to a link that was followed.
    if (show?.() === "navigated") {
      // Busy stays on here, as `onDone` reports that the user has left; the failed path below
      // turns it off for another try.
      onDone();
      return;
    }
    toast.error(translate("ulmera.left.joinLink.invalid"));
    setBusy(false);
  };
  return (
    <Button disabled={disabled} loading={isBusy} onClick={() => void open()}>
      {translate("ulmera.left.joinLink.openChat")}
    </Button>
  );
}

type PersonProps = { user: User; relation?: UserRelation; onDone: () => void };

export function PersonLinkCard({ user, relation, onDone }: PersonProps) {
  const translate = useTranslate();
  const userId = uuidToString(user.id);
  // Asks for this person's presence under the key "link", which the avatar's `showPresence` is
  // there to display. The cleanup sends an empty list under the same key, also before the effect
  // runs for another user.
  useEffect(() => {
    const { presence } = ulmera();
    if (userId !== null) presence.setInterest("link", [userId]);
    return () => presence.setInterest("link", []);
  }, [userId]);
  const isSelf = userId === useValue(ulmera().stores.selfId);
  // Whom the user has blocked can be opened all the same: that is where the block ends.
  const isRestricted = !isSelf && relation && !relation.blockedByMe && !relation.canDm;
  return (
    <LinkCard
      picture={<UserAvatar user={user} size="lg" showPresence openProfile />}
      name={<DisplayName user={user} />}
      line={`@${user.handle}`}
    >
      <OpenButton handle={user.handle} disabled={isRestricted} onDone={onDone} />
      {isRestricted && (
        <p className="text-center text-muted-foreground text-xs">
          {translate("ulmera.peerPreview.person.restricted")}
        </p>
      )}
    </LinkCard>
  );
}

/**
 * For a chat found by its handle. There is no secret to pass on, so the handle is all that opening
 * needs.
 */
export const ChatLinkCard = ({ chat, onDone }: { chat: Chat; onDone: () => void }) => (
  <LinkCard
    picture={<ChatPhotoAvatar chat={chat} title={chat.title} size="lg" />}
    name={chat.title}
    line={`@${chat.handle}`}
  >
    <OpenButton handle={chat.handle} onDone={onDone} />
  </LinkCard>
);

type CallProps = {
  chat: Chat;
  /**
   * As counted when the link was looked up; it doesn't follow the call.
   */
  participantsInCall: number;
  isBusy: boolean;
  /** Without it nobody can join calls here. */
  onJoin?: () => void;
};

/**
 * Without `onJoin` the card still tells of the call and how many are in it, but offers no button.
 */
export function CallLinkCard({ chat, participantsInCall, isBusy, onJoin }: CallProps) {
  const translate = useTranslate();
  return (
    <LinkCard
      picture={<ChatPhotoAvatar chat={chat} title={chat.title} size="lg" />}
      name={chat.title}
      line={
        <span className="flex items-center gap-1.5 text-success-text">
          <Phone aria-hidden="true" className="size-3.5 stroke-2" />
          {translate("ulmera.left.joinLink.inCall", { count: participantsInCall })}
        </span>
      }
    >
      {onJoin && (
        <Button variant="success" loading={isBusy} onClick={onJoin}>
          <Phone />
          {translate("ulmera.left.joinLink.joinCall")}
        </Button>
      )}
    </LinkCard>
  );
}
