import type { ChatParticipant } from "@proto/ulmera/v1/domain/chat_pb";
import { useCallback, useEffect } from "react";
import { ulmera } from "@/client/current-client";
import { loadMoreParticipants, memberPages } from "@/derived/chats/participants";
import { useRow } from "@/lib/store/hooks";
import { pageLog } from "@/telemetry/page-log";

const nobody: readonly ChatParticipant[] = [];

export const reportMembers = (action: string) => (error: unknown) =>
  pageLog("web", "error", `[PeerMembers] ${action} failed`, { err: String(error) });

/**
 * The members of a chat, as far as they are loaded. Whoever looks for somebody, or must know of all,
 * needs the rest as well: it comes page by page.
 */
export function useMembers(chatId: string, needsAll: boolean) {
  const client = ulmera();
  const members = useRow(client.stores.participants, chatId) ?? nobody;
  const pages = useRow(memberPages(client), chatId);
  const { cursor = null, loading = false, hasFailed = false } = pages ?? {};
  const loadMore = useCallback(
    () => void loadMoreParticipants(client, chatId).catch(reportMembers("listParticipants")),
    [client, chatId],
  );
  useEffect(() => {
    if (needsAll && cursor && !loading && !hasFailed) loadMore();
  }, [loadMore, needsAll, cursor, loading, hasFailed]);
  return { members, hasMore: cursor !== null, loading, hasFailed, cursor, loadMore };
}

export type LoadedMembers = ReturnType<typeof useMembers>;
