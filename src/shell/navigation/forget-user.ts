import { currentSession } from "@/identity/identity";
import { jumpRequest } from "./jump-request";
import { navigationState, startOfNavigation } from "./navigation-state";
import { closeChatPeek, closeUserPeek } from "./peeks";
import { clearRightPanel } from "./right-panel";

/** Whoever signs in after somebody else begins at the start: folders, chats and people are not theirs. */
export function forgetNavigationOfOthers(): void {
  let lastUserId: string | undefined;
  currentSession.subscribe((session) => {
    const userId = session?.user.id;
    if (userId === undefined || userId === lastUserId) return;
    if (lastUserId !== undefined) {
      navigationState.set(startOfNavigation);
      jumpRequest.set(null);
      closeUserPeek();
      closeChatPeek();
      clearRightPanel();
    }
    lastUserId = userId;
  });
}
