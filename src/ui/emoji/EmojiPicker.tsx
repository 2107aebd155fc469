import { useVirtualizer } from "@tanstack/react-virtual";
import { type KeyboardEvent, useId, useLayoutEffect, useMemo, useRef, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { SearchInput } from "@/ui/controls/SearchInput";
import { Spinner } from "@/ui/controls/Spinner";
import { cellId, EmojiList } from "./EmojiList";
import { EmojiRail } from "./EmojiRail";
import { searchEmoji } from "./emoji-index";
import {
  type Cursor,
  emojiRows,
  emojiSections,
  moveCursor,
  recentSectionKey,
  sectionRows,
} from "./emoji-rows";
import { addRecentEmoji, recentEmoji } from "./recent-emoji";
import { useEmojiIndex } from "./use-emoji-index";

type EmojiPickerProps = {
  onSelect: (emoji: string) => void;
  /** The narrower form, for popovers. */
  compact?: boolean;
  className?: string;
};

/** The section of the first recent emoji: a caption and a row. */
const newRows = 2;

/** Where a standard emoji is chosen: the recent ones, nine groups and a search. */
export function EmojiPicker({ onSelect, compact = false, className }: EmojiPickerProps) {
  const translate = useTranslate();
  const loaded = useEmojiIndex();
  const index = typeof loaded === "string" ? undefined : loaded;
  const listId = useId();
  const [query, setQuery] = useState("");
  const [cursor, setCursor] = useState<Cursor | null>(null);
  // As they were when the picker opened: no emoji may move away from under the finger.
  const [recent, setRecent] = useState(recentEmoji.get());
  const [scrolledTo, setScrolledTo] = useState(recentSectionKey);

  const recentTitle = translate("ulmera.middle.symbol.recent");
  const wanted = query.trim().toLowerCase();
  const sections = useMemo(
    () => emojiSections(index, recent, recentTitle),
    [index, recent, recentTitle],
  );
  const rows = useMemo(() => {
    if (!index) return [];
    return wanted ? emojiRows(searchEmoji(index, wanted), "search") : sectionRows(sections);
  }, [index, wanted, sections]);

  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller,
    estimateSize: (row) => (rows[row]?.kind === "header" ? 26 : 40),
    getItemKey: (row) => rows[row]?.key ?? row,
    overscan: 8,
  });

  const frame = useRef(0);
  const followScroll = () => {
    cancelAnimationFrame(frame.current);
    frame.current = requestAnimationFrame(() => {
      const items = virtualizer.getVirtualItems();
      const top = (scroller?.scrollTop ?? 0) - 1;
      const first = items.find(({ start }) => start >= top) ?? items[0];
      const row = first && rows[first.index];
      if (row && !wanted) setScrolledTo(row.sectionKey);
    });
  };

  const choose = (emoji: string) => {
    addRecentEmoji(emoji);
    if (recent.length === 0) {
      setRecent([emoji]);
      if (cursor && !wanted) setCursor({ ...cursor, row: cursor.row + newRows });
    }
    onSelect(emoji);
  };

  const handleKey = (event: KeyboardEvent) => {
    // The composer and the menus around the picker must not react to what is typed here.
    if (event.key !== "Escape") event.stopPropagation();
    if (event.key === "Enter") {
      event.preventDefault();
      const row = rows[cursor?.row ?? -1];
      const emoji = row?.kind === "emoji" && row.emoji[cursor?.column ?? 0];
      if (emoji) choose(emoji);
      return;
    }
    const next = moveCursor(rows, cursor, event.key);
    if (!next) return;
    event.preventDefault();
    setCursor(next);
    virtualizer.scrollToIndex(next.row);
  };

  // The rows that the first recent emoji puts before the others, which stay where they are.
  const hadRecent = useRef(recent.length > 0);
  useLayoutEffect(() => {
    if (hadRecent.current || recent.length === 0) return;
    hadRecent.current = true;
    if (scroller && !wanted)
      scroller.scrollTop += virtualizer.measurementsCache[newRows]?.start ?? 0;
  }, [recent, scroller, wanted, virtualizer]);

  const showSection = (key: string) => {
    setScrolledTo(key);
    virtualizer.scrollToIndex(
      rows.findIndex((row) => row.sectionKey === key),
      { align: "start" },
    );
  };

  return (
    <div
      data-slot="emoji-picker"
      className={cn("flex max-w-[92vw] flex-col gap-1.5", compact ? "w-80" : "w-88", className)}
    >
      <SearchInput
        className="h-8 rounded-lg text-sm"
        role="combobox"
        aria-expanded={rows.length > 0}
        aria-controls={listId}
        aria-activedescendant={cursor ? cellId(listId, cursor) : undefined}
        aria-label={translate("ulmera.middle.symbol.searchEmoji")}
        placeholder={translate("ulmera.middle.symbol.searchEmoji")}
        value={query}
        onChange={(event) => {
          setQuery(event.target.value);
          setCursor(null);
        }}
        onKeyDown={handleKey}
      />
      {/* One height for all states: a popover would jump to the other side of its button. */}
      <div
        className={cn(
          "grid",
          compact ? "h-48" : "h-64",
          // The results have the rail's place too: six rows, or seven and a half.
          wanted && (compact ? "-mb-1 h-60" : "h-75"),
        )}
      >
        {rows.length > 0 ? (
          <EmojiList
            // The results of a search begin at the top.
            key={wanted}
            ref={setScroller}
            id={listId}
            label={translate("ulmera.middle.symbol.emoji")}
            rows={rows}
            virtualizer={virtualizer}
            cursor={cursor}
            onChoose={choose}
            onScroll={followScroll}
          />
        ) : (
          <StateLine state={typeof loaded === "string" ? loaded : "empty"} />
        )}
      </div>
      {!wanted && (
        <EmojiRail
          sections={sections}
          activeKey={(sections.find(({ key }) => key === scrolledTo) ?? sections[0])?.key}
          onChoose={showSection}
        />
      )}
    </div>
  );
}

const stateTexts = {
  loading: "ulmera.middle.symbol.loadingEmoji",
  failed: "ulmera.middle.symbol.loadEmojiError",
  empty: "ulmera.middle.symbol.emptyEmoji",
} as const;

function StateLine({ state }: { state: keyof typeof stateTexts }) {
  const translate = useTranslate();
  return (
    <div
      role="status"
      className="flex h-24 items-center justify-center gap-2 self-center text-muted-foreground text-sm"
    >
      {state === "loading" && <Spinner />}
      {translate(stateTexts[state])}
    </div>
  );
}
