import { lazyPart } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import type { RightPanel } from "@/shell/navigation/right-panel";

const loadInfo = () => import("./info/InfoBody");

/** Each loads with its first use. */
const ThreadBody = lazyPart(async () => (await import("./thread/ThreadBody")).ThreadBody);
const PinnedBody = lazyPart(async () => (await import("./pinned/PinnedBody")).PinnedBody);
const InfoBody = lazyPart(async () => (await loadInfo()).InfoBody);
const ScheduledBody = lazyPart(
  async () => (await import("./scheduled/ScheduledBody")).ScheduledBody,
);
const CallChatBody = lazyPart(async () => (await import("./call-chat/CallChatBody")).CallChatBody);

/** The view that people open most comes before they do. */
export const prepareInfo = loadAhead(loadInfo);

/** What stands beside a chat. */
export function RightPanelView({ panel }: { panel: RightPanel }) {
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
