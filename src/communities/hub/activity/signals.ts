/*
 * Works out what waits for the user and how urgent each block is. useHubSignals gathers the counts
 * from chats, notifications, calls, news and the agenda, and hubBlockRanks turns some of them into
 * ranks of the kind HubMasonry sorts by. The list of chats to continue is shared with
 * ContinueChatsBlock, so the chat numbers cover the same rows as the card.
 */
import { ulmera } from "@/client/current-client";
import { useFolderRows } from "@/derived/chats/chat-list";
import { ALL_FOLDER_ID, type ChatListRow } from "@/derived/chats/chat-list-row";
import { eventIdOf, isOccurrenceLive } from "@/derived/events/occurrences";
import { useUpcomingAgenda } from "@/derived/events/use-agenda";
import {
  useInviteNotifications,
  useUnreadActivityNotifications,
} from "@/derived/notifications/rows";
import { minuteMs } from "@/lib/durations";
import { isSameRecord } from "@/lib/same";
import { useDerived } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { useNewsUnreadCount } from "../../news/entry";
import { useLiveCalls } from "../live-calls";

type Meeting = {
  readonly title: string;
  readonly isLive: boolean;
  /**
   * Whole minutes from 0 to 15, and 0 for a meeting that is on.
   */
  readonly inMinutes: number;
  readonly eventId: string | null;
};

/** What waits for the user, in numbers. */
export type HubSignals = {
  readonly awaiting: number;
  readonly missed: number;
  readonly live: number;
  readonly unreadChats: number;
  /**
   * Summed over the chats to continue only, after their cut, and including the unread messages of
   * a muted chat that got in by a mention or a draft.
   */
  readonly unreadMessages: number;
  readonly newsUnread: number;
  /** One that is on, or about to begin. */
  readonly meeting: Meeting | null;
};

/**
 * Compared with rounded minutes: a start in 15 min 20 s still counts, one in 15 min 40 s rounds to
 * 16 and doesn't.
 */
const MEETING_SOON_MIN = 15;
const continuedChats = 6;

/** Chats with a draft or with something new; muted ones only when somebody mentions the user. */
export function chatsToContinue(rows: readonly ChatListRow[]): readonly ChatListRow[] {
  // A muted chat with 40 unread messages stays out until it has a mention or a draft. Sorting
  // comes before the cut, so the six most recent remain; it works on the new array from filter and
  // leaves the given rows in order.
  return rows
    .filter(
      ({ isArchived, hasDraft, isMuted, unreadMentions, unreadCount }) =>
        !isArchived && (hasDraft || (isMuted ? unreadMentions : unreadCount) > 0),
    )
    .sort((a, b) => b.lastAtMs - a.lastAtMs)
    .slice(0, continuedChats);
}

export const useContinueChats = (): readonly ChatListRow[] =>
  chatsToContinue(useFolderRows(ulmera(), ALL_FOLDER_ID));

function useMeeting(): Meeting | null {
  const { items } = useUpcomingAgenda();
  const { callParticipants } = ulmera().stores;
  return useDerived<Meeting | null>(
    () => {
      const now = minuteClock.get();
      // The first item that qualifies wins, so the order of the agenda decides between several.
      // One whose start has passed without being live is skipped, not returned with 0 minutes.
      for (const item of items) {
        const isLive = isOccurrenceLive(item, now, callParticipants);
        const minutes = Math.max(0, Math.round((Number(item.occursAtMs) - now) / minuteMs));
        if (!isLive && (item.occursAtMs <= now || minutes > MEETING_SOON_MIN)) continue;
        const title = item.event?.title ?? "";
        return { title, isLive, inMinutes: isLive ? 0 : minutes, eventId: eventIdOf(item) };
      }
      return null;
    },
    [items, callParticipants],
    (before, now) => before === now || (!!before && !!now && isSameRecord(before, now)),
  );
}

export function useHubSignals(): HubSignals {
  // Rows with only a draft add nothing: unread counts of 3, 0 and 5 give two unread chats and
  // eight messages.
  const chats = useContinueChats();
  return {
    awaiting: useInviteNotifications().length,
    missed: useUnreadActivityNotifications().length,
    live: useLiveCalls().length,
    unreadChats: chats.filter(({ unreadCount }) => unreadCount > 0).length,
    unreadMessages: chats.reduce((sum, { unreadCount }) => sum + unreadCount, 0),
    newsUnread: useNewsUnreadCount(),
    meeting: useMeeting(),
  };
}

/** The more urgent, the higher. */
export const hubBlockRanks = ({
  missed,
  unreadMessages,
  newsUnread,
}: Pick<HubSignals, "missed" | "unreadMessages" | "newsUnread">) => ({
  awaiting: 100,
  live: 95,
  missed: 80 + Math.min(missed, 10),
  continue: 60 + Math.min(unreadMessages, 10),
  online: 40,
  news: newsUnread > 0 ? 30 : 15,
  games: 10,
});

/**
 * Taken from the keys of the ranks, so a new block needs a rank there before flashHomeBlock
 * accepts its id. The added counts are capped at 10 to keep the order of the blocks: "missed"
 * reaches 90 at most and stays below "live" at 95, and "continue" reaches 70, below the 80 where
 * "missed" begins.
 */
export type HubBlockId = keyof ReturnType<typeof hubBlockRanks>;
