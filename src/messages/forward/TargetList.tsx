/*
 * Renders a search field above a scrolling list of chats and reports the one that was chosen. The
 * query lives with the caller, which also passes the targets, so nothing is filtered here.
 * useChoices ties the two halves together: it gets the targets and the query, and returns the
 * props for the field, the scroller, its content and each row. The row component only draws what
 * it is given, including the mark.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { ChevronRight } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { SearchInput } from "@/ui/controls/SearchInput";
import { useChoices } from "@/ui/controls/use-choices";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";

/**
 * In pixels, and the same as the h-12 class of the row, which is 3rem or 48 pixels at the usual
 * root size. Change both together, or the height told to useChoices no longer fits what is drawn.
 */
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

/** Chats to choose one from. */
export function TargetList({ targets, query, onQuery, onChoose, disabled, ...look }: Props) {
  const { autoFocus, placeholder, empty } = look;
  const { rows, search, list, content } = useChoices({
    choices: targets,
    // A chat without an id gets the empty key, so two such chats in one list would share it.
    keyOf: ({ chat }) => uuidToString(chat.id) ?? "",
    height: rowHeight,
    label: placeholder,
    query,
    onQuery,
    // The disabled attribute of a row only stops presses on that button. This check also holds
    // back a choice that useChoices reports in another way.
    onChoose: (target) => !disabled && onChoose(target),
  });
  return (
    <>
      <SearchInput {...search} autoFocus={autoFocus} className="shrink-0" />
      <div
        {...list}
        className="-mx-2 -mb-2 h-84 min-h-64 flex-shrink overflow-y-auto overscroll-contain in-data-sheet:flex-1"
      >
        {targets.length === 0 && (
          <p className="px-2 py-6 text-center text-muted-foreground text-sm">{empty}</p>
        )}
        <div {...content}>
          {rows.map(({ choice, isMarked, place, option }) => (
            <div key={uuidToString(choice.chat.id)} {...place}>
              <ForwardTargetRow
                {...option}
                leading={<ChatAvatar chat={choice.chat} title={choice.title} size="sm" />}
                title={choice.title}
                hasNext={choice.hasNext}
                isMarked={isMarked}
                disabled={disabled}
              />
            </div>
          ))}
        </div>
      </div>
    </>
  );
}

type RowProps = ComponentProps<"button"> & {
  leading: ReactNode;
  title: string;
  hasNext?: boolean;
  isMarked: boolean;
};

/**
 * The passed button props come after type and tabIndex and may replace them, but className comes
 * last and wins. Rows stay out of the tab order unless the passed props say otherwise.
 */
const ForwardTargetRow = ({ leading, title, hasNext = false, isMarked, ...button }: RowProps) => (
  <button
    type="button"
    tabIndex={-1}
    {...button}
    className={cn(
      "flex h-12 w-full items-center gap-3 rounded-xl px-2.5 text-left text-sm disabled:opacity-50 max-sm:text-base",
      isMarked && "bg-tint-hover",
    )}
  >
    <span className="grid size-9 shrink-0 place-items-center">{leading}</span>
    <b className="min-w-0 flex-1 truncate font-semibold">{title}</b>
    {hasNext && <ChevronRight aria-hidden="true" className="size-4 text-muted-foreground" />}
  </button>
);
