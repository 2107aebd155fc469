import type { ReactNode } from "react";
import { cn } from "@/ui/cn";
import { ChatRowFrame, type ChatRowFrameProps } from "./ChatRowFrame";
import { quietRowText } from "./row-text";

type Props = ChatRowFrameProps & {
  left: ReactNode;
  title: string;
  titleIcon?: ReactNode;
  titleBadge?: ReactNode;
  time?: ReactNode;
  /** Stand above the last line, such as the topics of a forum. */
  infoRows?: ReactNode;
  /** The last line. */
  preview: ReactNode;
  /** Marks and counts, beside the last line. */
  badges?: ReactNode;
  /** Buttons that take the place of time and badges while the pointer is here. */
  actions?: ReactNode;
  areActionsAlwaysVisible?: boolean;
};

/** A row of a chat list: the name of a chat, and in a line what was said there last. */
export function ChatRowContent({
  title,
  titleIcon,
  titleBadge,
  time,
  infoRows,
  preview,
  badges,
  actions,
  areActionsAlwaysVisible = false,
  ...frame
}: Props) {
  const givesWay = cn(
    "shrink-0",
    actions &&
      !areActionsAlwaysVisible &&
      "group-hover/row:opacity-0 pointer-fine:group-has-focus-visible/row:opacity-0",
  );
  const rail = actions && (
    <span
      className={cn(
        "absolute top-1/2 right-2.5 flex -translate-y-1/2 items-center gap-1",
        !areActionsAlwaysVisible &&
          // A finger that opened the chat leaves the focus on its row.
          "opacity-0 has-focus-visible:opacity-100 group-hover/row:opacity-100 pointer-fine:group-has-focus-visible/row:opacity-100",
      )}
    >
      {actions}
    </span>
  );
  return (
    <ChatRowFrame {...frame} actions={rail}>
      <span className={cn("flex items-center gap-2", areActionsAlwaysVisible && "pr-24")}>
        <span className="flex min-w-0 flex-1 items-center gap-1.25 ">
          {titleIcon}
          <span className="truncate font-semibold max-sm:text-base">{title}</span>
          {titleBadge}
        </span>
        <span className={cn(givesWay, quietRowText, "text-xs tabular-nums")}>{time}</span>
      </span>
      {infoRows}
      <span className={cn("flex items-center gap-2", areActionsAlwaysVisible && "pr-24")}>
        <span
          className={cn(
            "min-w-0 flex-1 truncate",
            quietRowText,
            actions &&
              !areActionsAlwaysVisible &&
              "group-hover/row:pr-8 pointer-fine:group-has-focus-visible/row:pr-8",
          )}
        >
          {preview}
        </span>
        <span className={cn(givesWay, "flex items-center gap-1.25 empty:hidden")}>{badges}</span>
      </span>
    </ChatRowFrame>
  );
}
