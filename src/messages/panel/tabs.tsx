/*
 * Defines the tabs of the info panel: members, threads, and one for each kind of content that has
 * an icon. A tab couples a label and an icon with `load`, which the side panel's watcher calls to
 * fill the stores, and `Content`, which is imported lazily and draws them.
 */
import { MessageSquareText, Users } from "lucide-react";
import { ensureParticipantsLoaded } from "@/derived/chats/participants";
import { communityIdOf } from "@/derived/chats/permissions";
import type { ContentTabId } from "@/derived/messages/content-kinds";
import { reloadSharedContent } from "@/derived/messages/shared-content";
import { reloadThreadList } from "@/derived/messages/thread-list";
import { uuidToString } from "@/schema/ids";
import type { InfoTab, InfoTabProps } from "@/shell/info-tabs";
import { lazyPart } from "@/shell/lazy-part";
import { shownChat } from "@/shell/navigation/peeks";
import { contentIcons } from "./shared/content-icons";

export const MembersTab = lazyPart(
  async () => (await import("./members/InfoMembersList")).InfoMembersList,
);
/**
 * Makes a new component with each call, so it is called while the module loads: made during a
 * render, it would be mounted anew each time.
 */
const searchTab = (tab: ContentTabId) =>
  lazyPart<InfoTabProps>(async () => {
    const { SearchTab } = await import("./shared/SearchTab");
    return (props) => <SearchTab tab={tab} {...props} />;
  });
/**
 * Kept as one component, which `contentTab` takes up again for "media" instead of making a second.
 */
export const MediaTab = searchTab("media");

const members: InfoTab = {
  id: "members",
  label: "ulmera.right.info.tab.members",
  icon: Users,
  isOfGroups: true,
  isForMembers: true,
  load(client, chatId) {
    // The list may belong to another id than the chat's own; without one, nothing is loaded.
    const listId = communityIdOf(shownChat(chatId));
    if (listId) void ensureParticipantsLoaded(client, listId);
  },
  Content: MembersTab,
};

/**
 * Adapts a loader that wants a timeline to the `load` of a tab. The client is passed over, and a
 * chat without a known timeline loads nothing.
 */
const withTimeline = (load: (timelineId: string) => void) => (_: unknown, chatId: string) => {
  const timelineId = uuidToString(shownChat(chatId)?.timelineId);
  if (timelineId !== null) load(timelineId);
};

const threads: InfoTab = {
  id: "threads",
  label: "ulmera.right.info.tab.threads",
  icon: MessageSquareText,
  isOfGroups: true,
  load: withTimeline(reloadThreadList),
  Content: lazyPart(async () => (await import("./threads/ThreadsTab")).ThreadsTab),
};

const contentTab = (id: ContentTabId): InfoTab => ({
  id,
  label: `ulmera.right.info.tab.${id}`,
  icon: contentIcons[id],
  load: withTimeline((timelineId) => reloadSharedContent(timelineId, id)),
  Content: id === "media" ? MediaTab : searchTab(id),
});

/** What the info panel shows of every chat. */
export const tabs: readonly InfoTab[] = [
  members,
  threads,
  ...(Object.keys(contentIcons) as ContentTabId[]).map(contentTab),
];
