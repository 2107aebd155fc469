import { lazyPart, PartPlace } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import type { RightPanel } from "@/shell/navigation/right-panel";
import { shownWhenSlow } from "@/ui/controls/styles";
import { ChatColumn } from "../column/entry";
import { RightPanelSkeleton } from "./RightPanelSkeleton";
import { MediaTab, MembersTab } from "./tabs";

/**
 * A view that draws messages waits for the menu they stand in, which comes with the chat: a menu
 * that came later would put a new list in the place of the one that is open.
 */
async function withMessages<View>(view: Promise<View>): Promise<View> {
  await ChatColumn.load();
  return view;
}

/** Each loads with its first use. */
const ThreadBody = lazyPart(
  async () => (await withMessages(import("./thread/ThreadBody"))).ThreadBody,
);
const PinnedBody = lazyPart(
  async () => (await withMessages(import("./pinned/PinnedBody"))).PinnedBody,
);
const InfoBody = lazyPart(async () => (await import("./info/InfoBody")).InfoBody);
const ScheduledBody = lazyPart(
  async () => (await withMessages(import("./scheduled/ScheduledBody"))).ScheduledBody,
);
const CallChatBody = lazyPart(async () => (await import("./call-chat/CallChatBody")).CallChatBody);

/** The view that people open most comes before they do, and the tabs that it begins with. */
export const prepareInfo = loadAhead(InfoBody, MembersTab, MediaTab);

const stillLoading = (
  <div className={shownWhenSlow}>
    <RightPanelSkeleton />
  </div>
);

/** What stands beside a chat. */
export const RightPanelView = ({ panel }: { panel: RightPanel }) => (
  <PartPlace key={panel.kind} fallback={stillLoading}>
    {viewOf(panel)}
  </PartPlace>
);

function viewOf(panel: RightPanel) {
  switch (panel.kind) {
    case "thread":
      return <ThreadBody {...panel} />;
    case "pinned":
      return <PinnedBody {...panel} />;
    case "info":
      return <InfoBody chatId={panel.chatId} tab={panel.tab} />;
    case "scheduled":
      return <ScheduledBody chatId={panel.chatId} />;
    case "callChat":
      return <CallChatBody chatId={panel.chatId} />;
  }
}
