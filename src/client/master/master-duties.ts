import { RecentKeys } from "@/lib/recent-keys";
import type { TableStore } from "@/lib/store/table-store";
import { coreLog } from "@/wire/core-logger";
import type { ClientCore } from "../core/client-core";
import type { PendingMessage, PreparedMedia } from "../queue/pending-message";
import type { TabFocus } from "./tab-focus";
import type { CallMaster } from "./zone-proxy";

export type MasterDuties = ReturnType<typeof createMasterDuties>;

/** What the tabs ask of the master beside the operations of its zones. */
export function createMasterDuties(core: ClientCore, focusOfTabs: TableStore<TabFocus>) {
  const { engine, queue, intents, untoldNews, telemetry } = core;
  const claimed = new RecentKeys();
  /** By tab: resolves once everything older than its messages is here. */
  const caughtUp = new Map<string, Promise<void>>();

  /**
   * The page that a tab showed before may have left messages on the disk when nobody was there to take
   * them, and this tab may have looked too early.
   */
  function catchUp(tabId: string): Promise<void> {
    const done =
      caughtUp.get(tabId) ??
      queue.restore().catch((error) => coreLog.warn("outbox: not read", { tabId }, error));
    caughtUp.set(tabId, done);
    return done;
  }

  return {
    openChat: (chatId: string) =>
      telemetry.run("client.openChat", (operation) => {
        operation.event("client.chat.opening", { chatId });
        return engine.openChat(chatId);
      }),
    closeChat: async (chatId: string) =>
      telemetry.run("client.closeChat", (operation) => {
        operation.event("client.chat.closing", { chatId });
        engine.closeChat(chatId);
      }),

    /** Tabs of older versions call it too, and know of nothing that a message is behind. */
    async takeMessage(
      message: PendingMessage,
      media: readonly PreparedMedia[],
      tabId: string,
      behind: readonly string[] = [],
    ) {
      await catchUp(tabId);
      await queue.adopt({ message, media, behind });
    },
    fateOfMessage: (randomId: string) => queue.fateOf(randomId),
    takeIntent: (kind: keyof typeof intents, key: string, value: unknown) =>
      intents[kind].adopt(key, value as never),
    /** A tab was closed before it could give its messages away. */
    restoreMessages: () => queue.restore(),
    discardPending: (randomId: string) => queue.discard(randomId),
    retryPending: (randomId: string) => queue.retry(randomId),
    /** True for the first tab that wants to tell the user of this. */
    claimWord: (about: string): boolean => claimed.add(about),
    /** The same for a new post. */
    claimNews(postId: string): boolean {
      const isFirst = untoldNews.has(postId);
      untoldNews.delKey(postId);
      return isFirst;
    },

    retryConnection: () => core.retryConnection(),
    setFocus: (tabId: string, focus: TabFocus) => focusOfTabs.setKey(tabId, focus),
    dropFocus: (tabId: string) => focusOfTabs.delKey(tabId),
  };
}

export type AskMaster = <Name extends keyof MasterDuties>(
  name: Name,
  ...args: Parameters<MasterDuties[Name]>
) => Promise<Awaited<ReturnType<MasterDuties[Name]>>>;

export const askThrough =
  (call: CallMaster): AskMaster =>
  (name, ...args) => {
    const answer = (async () => call("client", name, args))();
    // Whoever doesn't wait for it needn't hear of a failure.
    answer.catch(() => {});
    return answer as never;
  };
