/*
 * Draws the folder tabs in one row above the list, and holds the props type and the system folder
 * icons that FolderRail uses too. The strip has no state of its own: it marks the tab whose id
 * equals activeId and passes clicks to selectFolder.
 */
import { Archive, type LucideIcon, Users } from "lucide-react";
import { ARCHIVE_FOLDER_ID, CONTACTS_FOLDER_ID } from "@/derived/chats/chat-list-row";
import type { FolderTab } from "@/derived/chats/folder-tabs";
import { useTranslate } from "@/i18n/i18n";
import { selectFolder } from "@/shell/navigation/navigation-state";
import { countText } from "@/text/count-text";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { TabStrip } from "@/ui/controls/TabStrip";

export type FolderTabsProps = {
  tabs: readonly FolderTab[];
  /**
   * Null is a real value here: it marks the tab whose own id is null, not the absence of a choice.
   */
  activeId: string | null;
};

/**
 * Partial makes a lookup by another folder's id yield undefined in the types as well, so each
 * caller must handle a folder without an icon.
 */
export const systemFolderIcons: Partial<Record<string, LucideIcon>> = {
  [ARCHIVE_FOLDER_ID]: Archive,
  [CONTACTS_FOLDER_ID]: Users,
};

/** The folders in a line above the list. */
export function FolderStrip({ tabs, activeId }: FolderTabsProps) {
  const translate = useTranslate();
  return (
    <TabStrip
      label={translate("ulmera.left.chatFolders.label")}
      activeId={activeId}
      // Room above for the ring of the focus.
      className="-mt-1 h-11 px-3 pt-1 pb-1.5"
    >
      {tabs.map(({ id, title, emoji, unreadCount }) => {
        // There is no fallback icon as in the rail: a folder outside the map shows just its emoji,
        // if it has one, and its title. Icon and emoji do not exclude each other here.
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
              "flex h-8 shrink-0 scroll-mx-10 items-center gap-1.5 rounded-md px-2.5 font-semibold",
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
              <span className="text-xs tabular-nums">{countText(unreadCount)}</span>
            )}
          </button>
        );
      })}
    </TabStrip>
  );
}
