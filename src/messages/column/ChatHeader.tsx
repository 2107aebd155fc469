/*
 * Draws the head of a chat from props alone, apart from translations: it reads no store and
 * decides nothing about the chat. An optional handler that is absent removes its control, so the
 * caller rules by omission what can be done. Identity and Actions fill the row and receive the
 * same props, while pinned message, strips and selection bar stack below it in that order. The row
 * is a CSS container, and both halves drop parts by its width, not by that of the window.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { ArrowLeft, EllipsisVertical, PanelRight, Search } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { IslandHeader } from "@/ui/controls/IslandHeader";
import { ActionMenu } from "@/ui/menus/ActionMenu";
import type { ActionMenuItem } from "@/ui/menus/action-menu-items";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import { VerifiedBadge } from "@/ui/peer/VerifiedBadge";
import { SlidingStrip } from "@/widgets/header-strip/SlidingStrip";
import { PinnedBar, type PinnedBarModel } from "./PinnedBar";
import type { Subtitle } from "./subtitle";

/**
 * Presence is meaning here: a callback passed without need shows a button that should not be
 * there. Use undefined, not an empty function, to leave a control out.
 */
export type ChatHeaderProps = {
  readonly chat: Chat;
  readonly title: string;
  /** Of the other person's status. */
  readonly titleEmoji?: string;
  /**
   * Its isLive flag picks accent colour and heavier type over the muted look; the text is shown
   * either way.
   */
  readonly subtitle: Subtitle;
  /**
   * Who is vouched for decides the title of the badge: "user" and "chat" have separate
   * translations. Null leaves the badge out.
   */
  readonly verified: "user" | "chat" | null;
  /** Absent where the list stands beside the chat. */
  readonly onBack?: () => void;
  /**
   * Also decides whether the row gets its label: without a click handler there is no label to
   * announce.
   */
  readonly onRowClick?: () => void;
  /** Absent where there is no place beside the chat. */
  readonly onToggleInfo?: () => void;
  /**
   * Sets both the look and aria-pressed of the info button, so it must follow the real state of
   * the panel. It has no effect where onToggleInfo is absent.
   */
  readonly infoOpen: boolean;
  readonly callButton?: ReactNode;
  /**
   * Without it searchActive is not looked at, as the button that would show it isn't drawn.
   */
  readonly onSearch?: () => void;
  readonly searchActive: boolean;
  /**
   * An empty list removes the menu's button as well, so nobody opens a menu without entries.
   */
  readonly menuItems: readonly ActionMenuItem[];
  /**
   * Null empties the strip, though the SlidingStrip around it stays mounted.
   */
  readonly pinned: PinnedBarModel | null;
  /** Strips of other screens, from top to bottom. */
  readonly strips?: ReactNode;
  /**
   * Shown last, below the other strips, inside a SlidingStrip that stays mounted while this is
   * empty.
   */
  readonly selectionBar?: ReactNode;
};

/** Who or what the chat is, what can be done with it, and what goes on in it. */
export function ChatHeader(props: ChatHeaderProps) {
  // The strips are put in as they come, without a SlidingStrip around them, so each of them has to
  // bring its own. The pinned bar and the selection bar are wrapped here.
  const { pinned, strips, selectionBar } = props;
  const translate = useTranslate();
  return (
    <IslandHeader
      floating
      onRowClick={props.onRowClick}
      rowLabel={props.onRowClick && translate("ulmera.middle.header.openInfo")}
      // With large text in a narrow window the name needs the place most.
      rowClassName="@container gap-0.5 pr-3 pl-1"
      below={
        <>
          <SlidingStrip>{pinned && <PinnedBar {...pinned} />}</SlidingStrip>
          {strips}
          <SlidingStrip>{selectionBar}</SlidingStrip>
        </>
      }
    >
      <Identity {...props} />
      <Actions {...props} />
    </IslandHeader>
  );
}

/**
 * Below 20rem of row width the avatar goes and the text gets padding in its place, so the name
 * keeps what room there is. An empty title falls back to the app's name, which keeps the heading
 * from being blank. Title and subtitle are cut off when too long; badge and emoji stand outside
 * the cut part and stay whole.
 */
function Identity({ chat, title, titleEmoji, subtitle, verified, onBack }: ChatHeaderProps) {
  const translate = useTranslate();
  return (
    <>
      {onBack && (
        <IconButton
          icon={<ArrowLeft />}
          aria-label={translate("ulmera.middle.header.back")}
          onClick={onBack}
        />
      )}
      <span className="@max-[20rem]:hidden mr-2.5 flex [&_[data-slot=avatar]]:rounded-xl max-sm:[&_[data-slot=avatar]]:size-11">
        <ChatAvatar chat={chat} title={title} size="lg" />
      </span>
      <div className="min-w-0 flex-1 @max-[20rem]:pl-2">
        <h1 className="flex items-center gap-1.5 font-bold font-title text-base leading-snug">
          <span className="truncate">{title || translate("common.appName")}</span>
          {verified && (
            <VerifiedBadge
              size="md"
              title={translate(
                verified === "user" ? "ulmera.common.verifiedUser" : "ulmera.common.verifiedChat",
              )}
            />
          )}
          {titleEmoji && <span>{titleEmoji}</span>}
        </h1>
        <p
          className={cn(
            "truncate text-xs",
            subtitle.isLive ? "font-medium text-accent" : "text-muted-foreground",
          )}
        >
          {subtitle.text}
        </p>
      </div>
    </>
  );
}

/**
 * The info button hides under the same 20rem as the avatar, while call, search and menu stay. The
 * hidden button is still in the tree: it is CSS that takes it away, not a condition.
 */
function Actions({ title, callButton, menuItems, ...props }: ChatHeaderProps) {
  const translate = useTranslate();
  return (
    <>
      {callButton}
      {props.onSearch && (
        <IconButton
          icon={<Search />}
          title={translate("ulmera.middle.header.searchInChat")}
          active={props.searchActive}
          onClick={props.onSearch}
        />
      )}
      {props.onToggleInfo && (
        <IconButton
          icon={<PanelRight />}
          title={translate("ulmera.middle.header.openInfo")}
          aria-pressed={props.infoOpen}
          active={props.infoOpen}
          onClick={props.onToggleInfo}
          // The row opens it too.
          className="@max-[20rem]:hidden"
        />
      )}
      {menuItems.length > 0 && (
        <ActionMenu
          mode="dropdown"
          align="end"
          title={title}
          items={menuItems}
          trigger={
            <IconButton
              data-testid="chat-actions"
              icon={<EllipsisVertical />}
              title={translate("ulmera.middle.header.chatActions")}
            />
          }
        />
      )}
    </>
  );
}
