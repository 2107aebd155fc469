import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { useVirtualizer } from "@tanstack/react-virtual";
import { ChevronRight } from "lucide-react";
import {
  type CSSProperties,
  type KeyboardEvent,
  type ReactNode,
  useId,
  useRef,
  useState,
} from "react";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { SearchInput } from "@/ui/controls/SearchInput";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";

const rowHeight = 48;

export type ForwardTarget = {
  readonly chat: Chat;
  readonly title: string;
  /** It leads to more to choose from. */
  readonly hasNext?: boolean;
};

type Props = {
  targets: readonly ForwardTarget[];
  query: string;
  onQuery: (query: string) => void;
  onChoose: (target: ForwardTarget) => void;
  disabled: boolean;
  autoFocus: boolean;
  placeholder: string;
  /** Stands there when nothing can be chosen. */
  empty: string;
};

/** Chats to choose one from. The keyboard stays in the search and moves through the list. */
export function TargetList({ targets, query, onQuery, onChoose, disabled, ...look }: Props) {
  const { autoFocus, placeholder, empty } = look;
  const listId = useId();
  const scroller = useRef<HTMLDivElement>(null);
  const [marked, setMarked] = useState(0);
  const virtualizer = useVirtualizer({
    count: targets.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => rowHeight,
    overscan: 8,
  });
  const mark = (index: number) => {
    if (index < 0 || index >= targets.length) return;
    setMarked(index);
    virtualizer.scrollToIndex(index);
  };
  const pressKey = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    const by = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    const target = targets[marked];
    if (by !== undefined) mark(marked + by);
    else if (event.key === "Enter" && target && !disabled) onChoose(target);
    else return;
    event.preventDefault();
  };
  return (
    <>
      <SearchInput
        role="combobox"
        aria-expanded="true"
        aria-controls={listId}
        aria-activedescendant={targets[marked] && `${listId}-${marked}`}
        aria-label={placeholder}
        placeholder={placeholder}
        autoFocus={autoFocus}
        value={query}
        onChange={({ target }) => {
          onQuery(target.value);
          setMarked(0);
        }}
        onKeyDown={pressKey}
      />
      <div
        ref={scroller}
        id={listId}
        role="listbox"
        aria-label={placeholder}
        className="-mx-2 -mb-2 h-84 min-h-64 flex-shrink overflow-y-auto overscroll-contain in-data-sheet:flex-1"
      >
        {targets.length === 0 && (
          <p className="px-2 py-6 text-center text-muted-foreground text-sm">{empty}</p>
        )}
        <div className="relative" style={{ height: virtualizer.getTotalSize() }}>
          {virtualizer.getVirtualItems().map(({ index, start }) => {
            const target = targets[index];
            return (
              target && (
                <ForwardTargetRow
                  key={uuidToString(target.chat.id) ?? index}
                  id={`${listId}-${index}`}
                  leading={<ChatAvatar chat={target.chat} title={target.title} size="sm" />}
                  title={target.title}
                  hasNext={target.hasNext}
                  isMarked={index === marked}
                  disabled={disabled}
                  onClick={() => onChoose(target)}
                  onPointerMove={() => setMarked(index)}
                  style={{ transform: `translateY(${start}px)` }}
                />
              )
            );
          })}
        </div>
      </div>
    </>
  );
}

type RowProps = {
  id: string;
  leading: ReactNode;
  title: string;
  hasNext?: boolean;
  isMarked: boolean;
  disabled: boolean;
  onClick: () => void;
  onPointerMove: () => void;
  style: CSSProperties;
};

const ForwardTargetRow = ({ leading, title, hasNext = false, isMarked, ...button }: RowProps) => (
  <button
    type="button"
    role="option"
    aria-selected={isMarked}
    tabIndex={-1}
    {...button}
    className={cn(
      "absolute inset-x-0 top-0 flex h-12 items-center gap-3 rounded-xl px-2.5 text-left text-sm disabled:opacity-50 max-sm:text-base",
      isMarked && "bg-tint-hover",
    )}
  >
    <span className="grid size-9 shrink-0 place-items-center">{leading}</span>
    <b className="min-w-0 flex-1 truncate font-semibold">{title}</b>
    {hasNext && <ChevronRight aria-hidden="true" className="size-4 text-muted-foreground" />}
  </button>
);
