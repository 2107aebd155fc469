/*
 * Draws a pill for each emoji a message was reacted with, showing either the faces of those who
 * chose it or their number. A press on a pill goes up through `onToggle` with its emoji; nothing
 * is changed here, and the pill looks different once new reactions arrive in the row. Faces looks
 * the users up in the store and orders them for the overlapping stack.
 */
import { ulmera } from "@/client/current-client";
import type { ReactionSummary } from "@/derived/messages/message-row";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import type { MessageContentProps } from "@/shell/slots/message-bubble";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { emojiFont } from "@/ui/emoji/emoji-font";
import { AvatarStack } from "@/ui/peer/AvatarStack";
import { UserAvatar } from "@/ui/peer/UserAvatar";

type Props = MessageContentProps & { onToggle: (emoji: string) => void };

/** What people reacted with, below a message. */
export const ReactionsRow = ({ row: { reactions }, onToggle }: Props) => (
  <div className="mt-1.5 flex min-w-0 flex-wrap gap-1">
    {reactions.map((reaction) => (
      <ReactionPill
        key={reaction.emoji}
        reaction={reaction}
        onToggle={() => onToggle(reaction.emoji)}
      />
    ))}
  </div>
);

/**
 * Takes no emoji, since the row has already bound it to the callback.
 */
type PillProps = { reaction: ReactionSummary; onToggle: () => void };

/** A press changes the user's own reaction; the message's menu shows who else chose the emoji. */
function ReactionPill({ reaction, onToggle }: PillProps) {
  const translate = useTranslate();
  const { emoji, count, isMine, recentUserIds } = reaction;
  // Few people are shown by their faces, but only if all of them are known.
  const hasFaces = count <= 3 && recentUserIds.length >= count;
  // MessageMenu looks for `data-reaction` around the pressed element, and opens the list of
  // reactors instead of the menu when it finds it.
  return (
    <button
      type="button"
      data-reaction={emoji}
      aria-pressed={isMine}
      aria-label={`${emoji} ${translate("ulmera.middle.reactions.reacted", { count })}`}
      onClick={(event) => {
        // Keeps the press from also reaching click handlers of the message around the pill. Double
        // clicks are held back for the same reason.
        event.stopPropagation();
        onToggle();
      }}
      onDoubleClick={(event) => event.stopPropagation()}
      className={cn(
        "reaction relative isolate flex h-6 items-center gap-1.25 overflow-hidden rounded-full bg-foreground/8 pr-2 pl-1.75 text-[0.8125rem]",
        isMine && "text-primary-foreground",
        focusRing,
      )}
    >
      <span className={cn(emojiFont, "leading-none")}>{emoji}</span>
      {hasFaces ? (
        <Faces userIds={recentUserIds} />
      ) : (
        <b className="font-semibold text-xs tabular-nums">{count}</b>
      )}
    </button>
  );
}

function Faces({ userIds }: { userIds: readonly string[] }) {
  const { users } = ulmera().stores;
  const people = useDerived(
    () => {
      // A user who isn't in the store stays in the list as undefined and is counted among the
      // letters, so there are as many avatars as reactions.
      const known = userIds.map((id) => users.get(id));
      // For A with a photo, B without and C with one, the joined list is B, A, C, and reversed it
      // is C, A, B: B ends up last.
      const letters = known.filter((user) => !user?.avatarFileId);
      const faces = known.filter((user) => user?.avatarFileId);
      // Letters stand last: only there nobody covers them.
      return [...letters, ...faces].toReversed();
    },
    [userIds, users],
    isSameList,
  );
  // A user who isn't loaded has no id, so the position serves as key.
  return (
    <AvatarStack className="[--on:transparent] [&>*+*]:-ml-1.25">
      {people.map((user, index) => (
        <UserAvatar key={uuidToString(user?.id) ?? index} user={user} size="2xs" />
      ))}
    </AvatarStack>
  );
}
