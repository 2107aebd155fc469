/*
 * Shows the hub as a set of cards ordered by rank. `useHubSignals` supplies the counts,
 * `hubBlockRanks` turns some of them into a rank for each block id, and `HubMasonry` gets the
 * ranked blocks to lay out. The summary on top receives all signals, not only those used for
 * ranking.
 */
import { Newspaper } from "lucide-react";
import { type ReactNode, useMemo } from "react";
import { useTranslate } from "@/i18n/i18n";
import { PartPlace } from "@/shell/lazy-part";
import { NewsList, openNewsFeed, useNewsUnreadCount } from "../../news/entry";
import { ActivitySummary } from "./ActivitySummary";
import { ContinueChatsBlock } from "./ContinueChatsBlock";
import { FriendsOnlineBlock } from "./FriendsOnlineBlock";
import { GamesPlayingBlock } from "./GamesPlayingBlock";
import { HubBlockCard, HubChipButton } from "./HubBlockCard";
import { HubMasonry } from "./HubMasonry";
import { LiveCallsBlock } from "./LiveCallsBlock";
import { MissedNotificationsBlock, PendingNotificationsBlock } from "./NotificationBlocks";
import { type HubBlockId, hubBlockRanks, useHubSignals } from "./signals";

const shownNews = 3;

/**
 * The badge counts all unread news, while the list stops at `shownNews`; the chip opens the whole
 * feed. `PartPlace` lies inside the card, so the title and the chip are there before the list has
 * loaded.
 */
function NewsBlock() {
  const translate = useTranslate();
  return (
    <HubBlockCard
      title={translate("ulmera.app.news.title")}
      icon={<Newspaper />}
      count={useNewsUnreadCount()}
      action={<HubChipButton label={translate("ulmera.app.news.all")} onClick={openNewsFeed} />}
    >
      <PartPlace>
        <NewsList limit={shownNews} variant="feed" />
      </PartPlace>
    </HubBlockCard>
  );
}

/** Equal ranks keep this order. */
const blocks: readonly { id: HubBlockId; lane?: "end"; node: ReactNode }[] = [
  { id: "awaiting", node: <PendingNotificationsBlock /> },
  { id: "live", node: <LiveCallsBlock /> },
  { id: "missed", node: <MissedNotificationsBlock /> },
  { id: "continue", node: <ContinueChatsBlock /> },
  { id: "online", node: <FriendsOnlineBlock /> },
  { id: "news", lane: "end", node: <NewsBlock /> },
  { id: "games", lane: "end", node: <GamesPlayingBlock /> },
];

/** The first page for everybody: cards by how urgent they are. */
export function ActivityHub() {
  const signals = useHubSignals();
  // Just these three affect the ranks. Taking them out of `signals` lets the memo hold when
  // something else changes, such as the number of live calls.
  const { missed, unreadMessages, newsUnread } = signals;
  const ranked = useMemo(() => {
    const ranks = hubBlockRanks({ missed, unreadMessages, newsUnread });
    // Copies each block and leaves the shared list as it is. The `node` elements are the same
    // objects on each render, so React can skip cards whose own state hasn't changed.
    return blocks.map((block) => ({ ...block, rank: ranks[block.id] }));
  }, [missed, unreadMessages, newsUnread]);
  return (
    <div className="min-h-0 flex-1 overflow-y-auto px-4 pt-2 pb-4 max-sm:px-2">
      <HubMasonry blocks={ranked} header={<ActivitySummary signals={signals} />} />
    </div>
  );
}
