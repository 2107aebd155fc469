import { type MouseEventHandler, type ReactNode, useId } from "react";
import { expectChat } from "@/shell/navigation/next-chat";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";

export type ChatRowFrameProps = {
  /** The id of the chat, by which lists find its row. */
  peerKey: string;
  isSelected: boolean;
  /** The keyboard has reached the row. */
  isHighlighted?: boolean;
  /** Only the picture is left of the list. */
  isMinimized?: boolean;
  /** Topics touch the left edge of their panel. */
  isFlushLeft?: boolean;
  /** Something of the same colour follows below, such as who is in the call. */
  isOpenBelow?: boolean;
  onOpen: () => void;
  onDoubleClick?: MouseEventHandler;
};

type Rails = {
  /** The picture. */
  left: ReactNode;
  /** Buttons above the end of the row. */
  actions?: ReactNode;
  children: ReactNode;
};

/** For a row that touches something, which would cover a ring around it. */
const innerRing =
  "outline-hidden inset-ring-ring focus-visible:inset-ring-2 group-data-selected/row:inset-ring-primary-foreground";

/**
 * A row of a chat list. The button that opens it lies under everything, so that what is in front may
 * hold buttons too; its name is all that the row says.
 */
export function ChatRowFrame({
  peerKey,
  isSelected,
  isHighlighted = false,
  isMinimized = false,
  isFlushLeft = false,
  isOpenBelow = false,
  onOpen,
  onDoubleClick,
  left,
  actions,
  children,
}: ChatRowFrameProps & Rails) {
  const contentId = useId();
  const corners = cn(
    "rounded-xl",
    isMinimized && "rounded-r-none",
    isFlushLeft && "rounded-l-none",
    isOpenBelow && "rounded-b-none",
  );
  const hasNeighbour = isFlushLeft || isMinimized || isOpenBelow;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a shorter way to what a button does
    <div
      data-left-peer-key={peerKey}
      data-selected={isSelected || undefined}
      onDoubleClick={onDoubleClick}
      onPointerEnter={() => expectChat(peerKey)}
      className={cn(
        "group/row relative flex min-h-18",
        corners,
        isSelected
          ? "bg-primary text-primary-foreground [--on:hsl(var(--primary))]"
          : "[--on:hsl(var(--background))] hover:bg-tint-hover",
      )}
    >
      <button
        type="button"
        aria-labelledby={contentId}
        aria-current={isSelected || undefined}
        onClick={onOpen}
        // Whoever writes in the open chat goes on writing.
        onMouseDown={(event) => isSelected && event.preventDefault()}
        className={cn(
          "absolute inset-0 cursor-pointer",
          corners,
          hasNeighbour ? innerRing : focusRing,
          isHighlighted &&
            (hasNeighbour
              ? "inset-ring-ring pointer-fine:inset-ring-2"
              : "pointer-fine:shadow-(--focus)"),
        )}
      />
      <span className="pointer-events-none relative grid w-16.5 shrink-0 place-items-center">
        {left}
      </span>
      {/* The button says it already. */}
      <span
        id={contentId}
        aria-hidden="true"
        className={cn(
          "pointer-events-none relative flex min-w-0 flex-1 flex-col justify-center gap-0.5 py-2.5 pr-3 transition-opacity duration-150",
          isMinimized && "opacity-0",
        )}
      >
        {children}
      </span>
      {!isMinimized && actions}
    </div>
  );
}
