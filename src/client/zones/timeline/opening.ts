import { SingleFlight } from "@/lib/single-flight";
import { ValueStore } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { keepTrying } from "../../keep-trying";
import { timelineTail } from "../../world/appliers/messages";
import { emptyWindow, holdsMessage, refreshWindowView } from "../../world/timeline-window";
import type { World } from "../../world/world";
import type { TimelineContext } from "./context";
import { historyLoader } from "./history";
import { missingFilesRepair } from "./missing-files";
import { type MsgId, toMsgId } from "./msg-id";
import { whileLoaded } from "./while-loaded";

const ENSURE_AROUND_LIMIT = 10;
const WARM_OLDER_DELAY_MS = 300;
const WARM_OLDER_LIMIT = 30;
/** With so many messages above the place where a timeline opens nothing more is loaded ahead. */
const WARM_ENOUGH = 60;

export type OpenOptions = {
  /** Loaded ahead, not asked for by the user. */
  background?: boolean;
  /** Leaves a window that shows messages as it is. */
  preservePosition?: boolean;
  /** To the newest message, whatever is unread. */
  toTail?: boolean;
};

/** What brings a timeline's messages into its window, and the window to the right place. */
export function opening(context: TimelineContext) {
  const { world, engine, run } = context;
  const { windows, timelines } = world.tables;
  const loadHistory = historyLoader(context);
  /** When the user last opened a timeline, in epoch milliseconds: loading ahead gives way to it. */
  const lastInteractiveOpenMs = new ValueStore(0);
  const ensuredAround = whileLoaded<Set<bigint>>(windows);
  const repairMissingFiles = missingFilesRepair(context, loadHistory);
  const reopenings = new SingleFlight<boolean>();

  /**
   * Loads what comes into view when the user scrolls up. Who goes to and fro between chats all day
   * would else bring in their whole history.
   */
  async function warmOlderEdge(timelineId: string): Promise<void> {
    const window = windows.get(timelineId);
    const first = window?.messages[0];
    if (!window?.hasOlder || !first) return;
    const last = window.messages.at(-1) ?? first;
    const place = Math.min(Number(placeToOpen(world, timelineId)), Number(last.msgId));
    if (place - Number(first.msgId) >= WARM_ENOUGH) return;
    const query = {
      direction: "before",
      anchorMsgId: first.msgId,
      limit: WARM_OLDER_LIMIT,
    } as const;
    // It was only meant to save the user a wait.
    await loadHistory(timelineId, query).catch(() => {});
  }

  /** Shows a timeline: from the first unread message, else from the newest. */
  const open = (timelineId: string, options: OpenOptions = {}): Promise<void> =>
    run("open", async (_, operation) => {
      if (!options.background) {
        lastInteractiveOpenMs.set(Date.now());
        setTimeout(() => void warmOlderEdge(timelineId), WARM_OLDER_DELAY_MS);
      }
      await engine.openTimeline(timelineId);
      const window = windows.get(timelineId);
      if (options.preservePosition && window && window.messages.length > 0) return;
      // The user left the chat meanwhile.
      if (!timelines.has(timelineId)) return;
      const tail = timelineTail(world, timelineId);
      if (tail === 0n) {
        windows.setKey(timelineId, refreshWindowView(emptyWindow(), tail));
        return;
      }
      const anchorMsgId = options.toTail ? tail : placeToOpen(world, timelineId);
      const active = window?.slices.findIndex((slice) => holdsMessage(slice, anchorMsgId)) ?? -1;
      if (window && active >= 0) {
        windows.setKey(timelineId, refreshWindowView({ ...window, active }, tail));
      } else {
        const query = { direction: "around", anchorMsgId } as const;
        await operation.run(() => loadHistory(timelineId, query));
      }
      void repairMissingFiles(timelineId);
    });

  return {
    lastInteractiveOpenMs,
    loadHistory,
    open,

    /**
     * Shows a timeline again that lost its history while it was on screen. Tries until it succeeds,
     * since nobody opens what is open.
     */
    reopen: (timelineId: string) =>
      reopenings.run(timelineId, () =>
        keepTrying(
          () => open(timelineId),
          () => timelines.has(timelineId),
        ),
      ),

    /** Loads a message that something refers to; asked for again, it is there. */
    ensureAround: (timelineId: string, msgId: MsgId, limit = ENSURE_AROUND_LIMIT) =>
      run("ensureAround", async () => {
        const anchorMsgId = toMsgId(msgId);
        const ensured = ensuredAround.get(timelineId) ?? new Set();
        if (ensured.has(anchorMsgId)) return;
        ensuredAround.set(timelineId, ensured.add(anchorMsgId));
        const query = { direction: "around", anchorMsgId, limit, activate: false } as const;
        loadHistory(timelineId, query).catch(() => ensured.delete(anchorMsgId));
      }),
  };
}

/** The last message read when others wrote since, else the newest. */
function placeToOpen({ tables, selfId }: World, timelineId: string): bigint {
  const tail = tables.timelines.get(timelineId)?.lastMsgId ?? 0n;
  const { lastReadMsgId = 0n, unreadCount = 0 } = tables.readStates.get(timelineId) ?? {};
  const isOwn = uuidToString(tables.lastMessages.get(timelineId)?.senderUserId) === selfId.get();
  const hasUnread = unreadCount > 0 && lastReadMsgId > 0n && lastReadMsgId < tail;
  return hasUnread && !isOwn ? lastReadMsgId : tail;
}
