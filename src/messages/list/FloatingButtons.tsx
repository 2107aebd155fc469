import { AtSign, ChevronDown, Heart } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { cn } from "@/ui/cn";
import { Badge } from "@/ui/controls/Badge";
import { IconButton } from "@/ui/controls/IconButton";
import { shownLate } from "@/ui/controls/styles";
import type { ListPlace } from "./place";

type ButtonProps = {
  icon: ReactNode;
  count: number;
  /** The highest number that is shown as it is. */
  most?: number;
  label: string;
  onClick?: () => void;
  isQuiet?: boolean;
};

/** A round button over the list that says how many wait behind it. */
export function ListBadgeButton({ icon, count, most = 99, label, onClick, isQuiet }: ButtonProps) {
  return (
    <IconButton
      icon={
        <>
          {icon}
          {count > 0 && (
            <Badge
              variant={isQuiet ? "primary" : "accent"}
              // In the middle: at a corner a long number would leave the page.
              className="absolute bottom-full left-1/2 -mb-3 -translate-x-1/2"
            >
              {count > most ? `${most}+` : count}
            </Badge>
          )}
        </>
      }
      shape="full"
      title={label}
      tooltipSide="left"
      onClick={onClick}
      className="floating-island pointer-events-auto"
    />
  );
}

type Props = {
  place: ListPlace;
  hasRows: boolean;
  unreadCount: number;
  unreadMentionsCount: number;
  unreadReactionsCount: number;
  onReadMentions?: () => void;
  onReadReactions?: () => void;
  onToEnd: () => void;
};

/** What waits for the user elsewhere in the chat, and the way to its end. */
export function FloatingButtons({ hasRows, unreadCount, onToEnd, ...props }: Props) {
  const translate = useTranslate();
  const isAway = useValue(props.place.isAway) && hasRows;
  // What is in view already is read in a moment, and its number gone.
  const place = cn("flex", !isAway && shownLate);
  return (
    <div className="flex flex-col items-end gap-3 self-end px-3 pb-1 sm:px-4">
      {props.unreadReactionsCount > 0 && (
        <span className={place}>
          <ListBadgeButton
            icon={<Heart />}
            count={props.unreadReactionsCount}
            label={translate("ulmera.middle.list.unreadReactions")}
            onClick={props.onReadReactions}
          />
        </span>
      )}
      {props.unreadMentionsCount > 0 && (
        <span className={place}>
          <ListBadgeButton
            icon={<AtSign />}
            count={props.unreadMentionsCount}
            label={translate("ulmera.middle.list.unreadMentions")}
            onClick={props.onReadMentions}
          />
        </span>
      )}
      {(isAway || unreadCount > 0) && (
        // Once there, it goes at once, and comes back for what stays unread.
        <span key={isAway ? "away" : "near"} className={place}>
          <ListBadgeButton
            icon={<ChevronDown />}
            count={unreadCount}
            most={999}
            label={translate("ulmera.middle.list.scrollToBottom")}
            onClick={onToEnd}
            isQuiet
          />
        </span>
      )}
    </div>
  );
}
