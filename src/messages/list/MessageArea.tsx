import type { ReactNode, Ref } from "react";
import { useValue } from "@/lib/store/hooks";
import {
  type MessageBubbleProps,
  type MessageViewProps,
  messageMenuSlot,
} from "@/shell/slots/message-bubble";
import type { MessageListItem } from "./items";

type Props = {
  ref: Ref<HTMLDivElement>;
  items: readonly MessageListItem[];
  view: MessageViewProps;
  /** The ids as text. */
  selectedMessageIds: ReadonlySet<string>;
  children: ReactNode;
};

/** What scrolls, with the menu of the messages in it. */
export function MessageArea({ ref, items, view, selectedMessageIds, children }: Props) {
  const Menu = useValue(messageMenuSlot.filling);
  const messageAt = (element: Element): MessageBubbleProps | null => {
    const key = element.closest<HTMLElement>("[data-mlrow]")?.dataset.mlrow;
    const item = items.find((candidate) => candidate.key === key);
    if (item?.kind !== "message" || !element.closest(".message-body")) return null;
    const { row, album, isFirstInGroup, isLastInGroup } = item;
    const isSelected = selectedMessageIds.has(String(row.msgId));
    return { ...view, row, album, isFirstInGroup, isLastInGroup, isSelected, isActive: false };
  };
  const area = (
    <div
      ref={ref}
      data-message-list
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
      tabIndex={0}
      className="absolute inset-0 overflow-y-auto overflow-x-hidden overscroll-contain outline-hidden focus-visible:shadow-none"
    >
      {children}
    </div>
  );
  return Menu ? <Menu messageAt={messageAt}>{area}</Menu> : area;
}
