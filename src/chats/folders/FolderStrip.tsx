import { Archive, type LucideIcon, Users } from "lucide-react";
import { type KeyboardEventHandler, useLayoutEffect, useRef, useState } from "react";
import { ARCHIVE_FOLDER_ID, CONTACTS_FOLDER_ID } from "@/derived/chats/chat-list-row";
import type { FolderTab } from "@/derived/chats/folder-tabs";
import { useTranslate } from "@/i18n/i18n";
import { selectFolder } from "@/shell/navigation/navigation-state";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";

export type FolderTabsProps = {
  tabs: readonly FolderTab[];
  activeId: string | null;
  onKeyDown: KeyboardEventHandler<HTMLElement>;
};

export const systemFolderIcons: Partial<Record<string, LucideIcon>> = {
  [ARCHIVE_FOLDER_ID]: Archive,
  [CONTACTS_FOLDER_ID]: Users,
};

/** Up to "99+". */
export const countText = (count: number): string => (count > 99 ? "99+" : String(count));

/** The folders in a line above the list. What doesn't fit fades out at the end that it lies beyond. */
export function FolderStrip({ tabs, activeId, onKeyDown }: FolderTabsProps) {
  const translate = useTranslate();
  const strip = useRef<HTMLDivElement>(null);
  const [beyond, setBeyond] = useState({ start: false, end: false });
  const look = () => {
    const { scrollLeft = 0, scrollWidth = 0, clientWidth = 0 } = strip.current ?? {};
    const now = { start: scrollLeft > 1, end: scrollLeft + clientWidth < scrollWidth - 1 };
    setBeyond((last) => (last.start === now.start && last.end === now.end ? last : now));
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: other folders have another width
  useLayoutEffect(() => {
    if (!strip.current) return;
    const sizes = new ResizeObserver(look);
    sizes.observe(strip.current);
    look();
    return () => sizes.disconnect();
  }, [tabs]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the one that was chosen comes into view
  useLayoutEffect(() => {
    const active = strip.current?.querySelector("[aria-selected='true']");
    active?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }, [activeId]);
  return (
    <div
      ref={strip}
      role="tablist"
      aria-label={translate("ulmera.left.chatFolders.label")}
      onKeyDown={onKeyDown}
      onScroll={look}
      onWheel={({ deltaX, deltaY, currentTarget }) => {
        if (deltaX === 0) currentTarget.scrollLeft += deltaY;
      }}
      className={cn(
        "flex h-10 shrink-0 gap-0.5 overflow-x-auto px-3 pb-1.5 [scrollbar-width:none]",
        beyond.start && "mask-l-from-[calc(100%-2.5rem)]",
        beyond.end && "mask-r-from-[calc(100%-2.5rem)]",
      )}
    >
      {tabs.map(({ id, title, emoji, unreadCount }) => {
        const Icon = systemFolderIcons[id ?? ""];
        const isActive = id === activeId;
        return (
          <button
            key={id}
            type="button"
            role="tab"
            aria-selected={isActive}
            tabIndex={isActive ? 0 : -1}
            onClick={() => selectFolder(id)}
            className={cn(
              "flex h-8 shrink-0 items-center gap-1.5 rounded-md px-2.5 font-semibold",
              focusRing,
              isActive
                ? "bg-primary-soft text-primary-soft-foreground"
                : "text-muted-foreground hover:bg-tint-hover hover:text-foreground",
            )}
          >
            {Icon && <Icon aria-hidden="true" className="size-4 stroke-2" />}
            {emoji && <span>{emoji}</span>}
            {title}
            {unreadCount > 0 && (
              <span className="text-xs tabular-nums opacity-80">{countText(unreadCount)}</span>
            )}
          </button>
        );
      })}
    </div>
  );
}
