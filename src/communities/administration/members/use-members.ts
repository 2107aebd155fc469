/*
 * Reads a chat's members and the state of their paging from the stores, and gives the list a way
 * to ask for more. Defaults stand in for what isn't stored yet, so callers needn't check for it.
 */
import type { ChatParticipant } from "@proto/ulmera/v1/domain/chat_pb";
import { useCallback } from "react";
import { ulmera } from "@/client/current-client";
import { loadMoreParticipants, memberPages } from "@/derived/chats/participants";
import { useAllMembers } from "@/derived/chats/use-all-members";
import { useRow } from "@/lib/store/hooks";
import { pageLog } from "@/telemetry/page-log";

/**
 * One shared array: a new one at each render would look like a changed list to whatever depends on
 * members.
 */
const nobody: readonly ChatParticipant[] = [];

export const reportMembers = (action: string) => (error: unknown) =>
  pageLog("web", "error", `[PeerMembers] ${action} failed`, { err: String(error) });
const reportListing = reportMembers("listParticipants");

/** The members of a chat, as far as they are loaded. */
export function useMembers(chatId: string, needsAll: boolean) {
  const client = ulmera();
  const members = useRow(client.stores.participants, chatId) ?? nobody;
  const pages = useRow(memberPages(client), chatId);
  // Without a paging state the cursor is null, so hasMore is false.
  const { cursor = null, loading = false, hasFailed = false } = pages ?? {};
  const loadMore = useCallback(
    () => void loadMoreParticipants(client, chatId).catch(reportListing),
    [client, chatId],
  );
  useAllMembers(chatId, needsAll, reportListing);
  return { members, hasMore: cursor !== null, loading, hasFailed, cursor, loadMore };
}

export type LoadedMembers = ReturnType<typeof useMembers>;
