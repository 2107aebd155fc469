/*
 * Draws what an open message menu holds: quick reactions above, the entries in the middle, and
 * below them who has seen the message. MenuContent works out from the bubble's modes which of
 * these may appear, and MenuInside keeps the state of one opening, such as whether the emoji
 * picker has taken the place of everything else. A chosen emoji is applied to the message as
 * `current` returns it at that moment, and then the menu closes. It closes by itself when the
 * message is deleted.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { useEffect, useEffectEvent, useState } from "react";
import { ulmera } from "@/client/current-client";
import { loadedMessage } from "@/client/world/timeline-window";
import { useDerived } from "@/lib/store/hooks";
import { useShownChat } from "@/shell/navigation/peeks";
import type { MessageBubbleProps } from "@/shell/slots/message-bubble";
import { cn } from "@/ui/cn";
import { EmojiPicker } from "@/ui/emoji/EmojiPicker";
import { ContextMenuContent, ContextMenuPanel } from "@/ui/menus/ContextMenu";
import { actionMenuWidth } from "@/ui/menus/styles";
import type { ContextTarget } from "./context-target";
import { MenuEntries } from "./MenuEntries";
import { MessageReadersMenuItem } from "./MessageReadersMenuItem";
import type { MenuEntry } from "./menu-entries";
import { moveInMenu } from "./menu-keys";
import { QuickReactionsBar } from "./QuickReactionsBar";
import { canLoadReaders, loadMessageReaders, type MessageKey } from "./readers";
import { SeenMark } from "./SeenMark";

export type MenuContentProps = {
  readonly bubble: MessageBubbleProps;
  readonly target: ContextTarget;
  readonly entries: readonly MenuEntry[];
  /** The message as it is when something is done with it. */
  readonly current: () => MessageBubbleProps;
  readonly close: () => void;
};

/** Room for what floats above the list of entries. */
const barPx = 72;

export function MenuContent(props: MenuContentProps) {
  const { row, caps, isSelectionMode, pinnedMode, scheduledMode } = props.bubble;
  // While messages are selected, and for pinned or scheduled ones, the menu has entries alone: no
  // reactions and no readers.
  const isWhole = !isSelectionMode && !pinnedMode && !scheduledMode;
  // A message on its way has the id 0 and can't be reacted to yet.
  const canReact = isWhole && caps.canReact && row.msgId > 0n;
  return (
    <ContextMenuContent
      collisionPadding={{ top: canReact ? barPx : 8, bottom: 8, left: 8, right: 8 }}
      className={cn(
        actionMenuWidth,
        "has-data-[slot=emoji-picker]:max-w-none",
        // As wide as the reactions above it: at the edge of the window they would be cut.
        canReact && "min-w-[17.375rem]",
      )}
      onKeyDown={moveInMenu}
    >
      <MenuInside {...props} canReact={canReact} isWhole={isWhole} />
    </ContextMenuContent>
  );
}

/** Somebody may delete the message while its menu is open. */
function useIsDeleted({ row, target }: MessageBubbleProps): boolean {
  const { windows } = ulmera().stores;
  // A window or message that isn't loaded counts as not deleted, so the menu stays open.
  return useDerived(() => {
    const window = windows.get(target.timelineId);
    return window !== undefined && loadedMessage(window, row.msgId)?.isDeleted === true;
  }, [windows, target.timelineId, row.msgId]);
}

type InsideProps = MenuContentProps & { canReact: boolean; isWhole: boolean };

/** Begins anew with every opening. */
function MenuInside({ canReact, isWhole, ...props }: InsideProps) {
  const { bubble, current, close } = props;
  const [isExpanded, setExpanded] = useState(false);
  const isGone = useIsDeleted(bubble);
  // The parent passes a new `close` with each render. As an effect event it stays out of the
  // dependencies, and the effect runs only when `isGone` changes.
  const leave = useEffectEvent(close);
  useEffect(() => {
    if (isGone) leave();
  }, [isGone]);
  // Both the row and its handler are fetched at the moment of the choice, because those from the
  // opening may be outdated by then.
  const react = (emoji: string) => {
    const { row, onReactToggle } = current();
    onReactToggle(row, emoji);
    close();
  };
  // This return must stay below the hooks, which have to run in the same order on every render.
  if (isExpanded) {
    const asWideAsSheet = "in-data-sheet:w-full in-data-sheet:max-w-none";
    return <EmojiPicker compact onSelect={react} className={asWideAsSheet} />;
  }
  return (
    <>
      {canReact && (
        <ContextMenuPanel side="top" className="rounded-full p-1">
          <QuickReactionsBar onSelect={react} onExpand={() => setExpanded(true)} />
        </ContextMenuPanel>
      )}
      <MenuEntries {...props} />
      {isWhole && <WhoSaw bubble={bubble} />}
    </>
  );
}

/** Whether the other person has seen an own message, or who of a group has. */
function WhoSaw({ bubble: { row, target, threadMode } }: Pick<MenuContentProps, "bubble">) {
  const { isOwn, msgId, message } = row;
  const { timelineId } = target;
  const kind = useShownChat(target.chatId)?.kind;
  // An unknown kind counts as no group, and so does any chat in thread mode.
  const isGroup =
    kind !== undefined &&
    ![ChatKind.DIRECT, ChatKind.SAVED, ChatKind.CHANNEL].includes(kind) &&
    !threadMode;
  const key = { timelineId, msgId };
  // Readers come first. The simple mark is left for own, sent messages of a direct chat for which
  // no readers can be loaded.
  if (canLoadReaders({ isOwn, isGroup, msgId, createdAtMs: message.createdAtMs })) {
    return <Readers message={key} />;
  }
  return kind === ChatKind.DIRECT && isOwn && msgId > 0n && <SeenMark message={key} />;
}

function Readers({ message }: { message: MessageKey }) {
  const { timelineId, msgId } = message;
  // Depends on the two ids and not on `message`, which WhoSaw builds anew on each render and which
  // would start a load every time. `void` keeps the promise from being returned as a cleanup.
  useEffect(() => void loadMessageReaders({ timelineId, msgId }), [timelineId, msgId]);
  return <MessageReadersMenuItem message={message} />;
}
