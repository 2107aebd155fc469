/*
 * Draws the folder tabs as a vertical tab list with an icon or emoji, an unread badge and a title
 * for each. It keeps no state: a click goes to selectFolder, and the new activeId comes back
 * through the props from FolderTabs. Props and system icons are shared with FolderStrip, so both
 * layouts take the same data.
 */
import { Folder, MessagesSquare } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { selectFolder } from "@/shell/navigation/navigation-state";
import { cn } from "@/ui/cn";
import { CountBadge } from "@/ui/controls/Badge";
import { focusRing } from "@/ui/controls/styles";
import { moveTabFocus } from "@/ui/controls/TabStrip";
import { type FolderTabsProps, systemFolderIcons } from "./FolderStrip";

/** The folders under one another, beside the list. */
export function FolderRail({ tabs, activeId }: FolderTabsProps) {
  // The column itself handles keydown for its tabs through moveTabFocus. Only the active tab has
  // tabIndex 0, so Tab enters the list at that one place, and the others, at -1, are reached by
  // moving the focus within it.
  const translate = useTranslate();
  return (
    <div
      role="tablist"
      aria-orientation="vertical"
      aria-label={translate("ulmera.left.chatFolders.label")}
      onKeyDown={moveTabFocus}
      className="flex w-18 shrink-0 flex-col overflow-y-auto px-1 py-0.5 [scrollbar-width:none]"
    >
      {tabs.map(({ id, title, emoji, unreadCount }) => {
        // A null id is the tab outside the folders and gets the chats icon; a system folder gets
        // its own, and the rest fall back to Folder. The icon is drawn only where the tab has no
        // emoji.
        const Icon = id === null ? MessagesSquare : (systemFolderIcons[id] ?? Folder);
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
              "flex h-18 shrink-0 flex-col items-center justify-center gap-1 rounded-xl",
              focusRing,
              isActive
                ? "bg-primary-soft text-primary-soft-foreground [--on:hsl(var(--primary-soft))]"
                : "text-muted-foreground [--on:hsl(var(--background))] hover:bg-tint-hover",
            )}
          >
            <span className="relative grid size-6 place-items-center">
              {emoji ? (
                <span className="text-lg leading-none">{emoji}</span>
              ) : (
                <Icon aria-hidden="true" className="size-5" />
              )}
              <CountBadge
                count={unreadCount}
                variant={isActive ? "primary" : "quiet"}
                isRinged
                className="absolute -top-1.5 left-3.75"
              />
            </span>
            <span className="line-clamp-2 max-w-16 px-0.5 text-center font-semibold text-2xs leading-3.5">
              {title}
            </span>
          </button>
        );
      })}
    </div>
  );
}
