import type { ReactNode, Ref } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import {
  type MessageBubbleProps,
  type MessageViewProps,
  messageMenuSlot,
} from "@/shell/slots/message-bubble";
import type { MessageListItem } from "./items";
import { moveByKey } from "./message-keys";
import type { ListPlace } from "./place";

type Props = {
  ref: Ref<HTMLDivElement>;
  place: ListPlace;
  items: readonly MessageListItem[];
  view: MessageViewProps;
  /** The ids as text. */
  selectedMessageIds: ReadonlySet<string>;
  children: ReactNode;
};

/** What scrolls, with the menu of the messages in it. */
export function MessageArea({ ref, place, items, view, selectedMessageIds, children }: Props) {
  const Menu = useValue(messageMenuSlot.filling);
  const messageAt = (element: Element): MessageBubbleProps | null => {
    const key = element.closest<HTMLElement>("[data-mlrow]")?.dataset.mlrow;
    const item = items.find((candidate) => candidate.key === key);
    // The keyboard reaches the message itself, the pointer what is in it.
    const isReached = element.matches("[data-middle-message-id]:focus");
    const isMeant = isReached || element.closest(".message-body") !== null;
    if (item?.kind !== "message" || !isMeant) return null;
    const { row, album, isFirstInGroup, isLastInGroup } = item;
    const isSelected = selectedMessageIds.has(String(row.msgId));
    return { ...view, row, album, isFirstInGroup, isLastInGroup, isSelected, isActive: false };
  };
  const area = (
    // biome-ignore lint/a11y/useSemanticElements: nobody fills in a form here
    <div
      ref={ref}
      role="group"
      aria-label={useTranslate()("ulmera.middle.list.label")}
      data-message-list
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move in it
      tabIndex={0}
      onKeyDown={(event) => moveByKey(event, place)}
      className="absolute inset-0 overflow-y-auto overscroll-contain outline-hidden focus-visible:shadow-none"
    >
      {children}
    </div>
  );
  return Menu ? <Menu messageAt={messageAt}>{area}</Menu> : area;
}
