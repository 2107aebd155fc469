import { useEffect, useRef } from "react";
import { ulmera } from "@/client/current-client";
import { CONTACTS_FOLDER_ID } from "@/derived/chats/chat-list-row";
import { folderUiPrefs } from "@/derived/chats/folder-prefs";
import { folderTabs } from "@/derived/chats/folder-tabs";
import { useDerived, useValue } from "@/lib/store/hooks";
import { navigationState, selectFolder } from "@/shell/navigation/navigation-state";
import { cn } from "@/ui/cn";
import { ChatListView, GivingWay } from "../list/entry";
import { ContactsList } from "../people/entry";
import { FolderRail } from "./FolderRail";
import { FolderStrip } from "./FolderStrip";
import { useFolderKeys } from "./use-folder-keys";

/** The folders of the chat list, with what is in the one that the user has turned to. */
export function FolderTabs({ isMinimized }: { isMinimized: boolean }) {
  const tabs = useValue(folderTabs(ulmera()));
  const { layout } = useValue(folderUiPrefs);
  const activeId = useDerived(() => navigationState.get().activeFolderId, []);
  const isGone = !tabs.some(({ id }) => id === activeId);
  useEffect(() => {
    if (isGone) selectFolder(null);
  }, [isGone]);
  useFolderKeys();

  const isAtLeft = layout === "left";
  const areTabsShown = tabs.length > 1 && (isAtLeft || !isMinimized);
  // The list is there at once; only another folder fades in.
  const hasTurned = useRef(false);
  useEffect(() => {
    hasTurned.current = true;
  }, []);
  const folderId = isGone ? null : activeId;
  return (
    <div className={cn("flex min-h-0 flex-1", !isAtLeft && "flex-col")}>
      {areTabsShown && isAtLeft && <FolderRail tabs={tabs} activeId={folderId} />}
      <GivingWay>
        {areTabsShown && !isAtLeft && <FolderStrip tabs={tabs} activeId={folderId} />}
      </GivingWay>
      {/* Made anew for each folder: its list begins at the top. */}
      <div
        key={folderId}
        className={cn(
          "flex min-h-0 min-w-0 flex-1 flex-col",
          hasTurned.current && "transition-opacity duration-150 starting:opacity-0",
          // The rail has room of its own at its edge.
          areTabsShown && isAtLeft && !isMinimized && "-ml-2",
        )}
      >
        {folderId === CONTACTS_FOLDER_ID ? (
          <ContactsList isMinimized={isMinimized} />
        ) : (
          <ChatListView folderId={folderId} isMinimized={isMinimized} />
        )}
      </div>
    </div>
  );
}
