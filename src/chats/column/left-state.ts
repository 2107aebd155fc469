import { clientAtom } from "@/client/current-client";
import { folderUiPrefs } from "@/derived/chats/folder-prefs";
import { derived } from "@/lib/store/derived";
import { navigationState } from "@/shell/navigation/navigation-state";
import { SyncPhase } from "@/wire/phases";

/** Whether the list of chats is known: rows that came one after another would change their places. */
export const isListKnown = derived((): boolean => {
  const stores = clientAtom.get()?.stores;
  if (!stores) return false;
  const phase = stores.syncPhase.get();
  if (stores.chats.size > 0) return phase !== SyncPhase.Idle || stores.isRestored.get();
  return phase !== SyncPhase.Idle && phase !== SyncPhase.Bootstrapping;
});

/** What the left column shows, as far as its frame is concerned. */
export const leftView = derived(
  () => {
    const { content, forumId, isCreatePeerOpen, isHubOpen } = navigationState.get();
    const isSearching = content === "search";
    return {
      isSearching,
      isHubOpen,
      isCreatePeerOpen,
      /** Its topics lie over the list, of which the pictures are left. */
      openForumId: isSearching ? null : forumId,
    };
  },
  (a, b) =>
    a.isSearching === b.isSearching &&
    a.isHubOpen === b.isHubOpen &&
    a.isCreatePeerOpen === b.isCreatePeerOpen &&
    a.openForumId === b.openForumId,
);

/** It follows the size of the text, as the pictures do. */
const railRem = 4.5;

/** The width that an open forum leaves to the list: its pictures, and the folders beside them. */
export const minimizedListRem = derived(() =>
  folderUiPrefs.get().layout === "left" ? 2 * railRem : railRem,
);
