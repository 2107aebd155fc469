/*
 * Lists the people who chose one emoji, in a popover that hangs on the pressed pill. The ids are
 * fixed when it opens, while each row follows its own user in the store, so names and pictures can
 * still change. The position comes from a virtual anchor that outlives the pill.
 */
import { useMemo } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { emojiFont } from "@/ui/emoji/emoji-font";
import {
  ResponsivePopover,
  ResponsivePopoverAnchor,
  ResponsivePopoverContent,
} from "@/ui/menus/ResponsivePopover";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";

/** One emoji under a message, and who had chosen it when somebody asked. */
export type Reactors = {
  readonly emoji: string;
  /**
   * Taken at the opening. Later reactions change neither the list nor the number in the title,
   * which is its length.
   */
  readonly userIds: readonly string[];
  readonly pill: Element;
};

type Props = { reactors: Reactors; isOpen: boolean; close: () => void };

/** Who reacted with an emoji. The list stays as it was while it is read. */
export function ReactorsPopover({ reactors: { emoji, userIds, pill }, isOpen, close }: Props) {
  const translate = useTranslate();
  // Kept for as long as the pill is the same, because the object remembers the last place. One
  // made anew after the pill had gone would have no place to remember.
  const anchor = useMemo(() => ({ current: lastingPlace(pill) }), [pill]);
  const title = translate("ulmera.middle.reactions.reacted", { count: userIds.length });
  return (
    <ResponsivePopover open={isOpen} onOpenChange={(next) => !next && close()}>
      <ResponsivePopoverAnchor virtualRef={anchor} />
      <ResponsivePopoverContent
        align="start"
        label={title}
        className="max-h-72 w-56 gap-0 p-1.5"
        sheetClassName="pt-8"
      >
        <p className="flex items-center gap-2 px-2 pt-1 pb-1.5 font-semibold">
          <span className={emojiFont}>{emoji}</span>
          {title}
        </p>
        <ul className="min-h-0 overflow-y-auto">
          {userIds.map((userId) => (
            <Reactor key={userId} userId={userId} />
          ))}
        </ul>
      </ResponsivePopoverContent>
    </ResponsivePopover>
  );
}

/**
 * Each row subscribes to its own user, so a change to one person doesn't redraw the others through
 * this hook.
 */
function Reactor({ userId }: { userId: string }) {
  const user = useRow(ulmera().stores.users, userId);
  return (
    <li className="flex h-10 in-data-sheet:h-12 items-center gap-2.5 in-data-sheet:gap-3 px-2 in-data-sheet:text-base">
      <UserAvatar user={user} size="xs" openProfile className="in-data-sheet:size-8" />
      <DisplayName user={user} />
    </li>
  );
}

/** The pill may go while the popover is open, which then stays where it is. */
function lastingPlace(pill: Element) {
  // Measured right away, so that there is a place even if the pill goes before anybody asks.
  let place = pill.getBoundingClientRect();
  return {
    getBoundingClientRect() {
      // Follows the pill while it is in the page, for example when the list scrolls. A removed
      // element measures as all zeros, which would send the popover to the corner of the window.
      if (pill.isConnected) place = pill.getBoundingClientRect();
      return place;
    },
  };
}
