import { useEffect } from "react";
import { ulmera } from "@/client/current-client";
import { useRow } from "@/lib/store/hooks";
import { loadMoreParticipants, memberPages } from "./participants";

/**
 * Whoever looks for somebody, or must know of all members, needs those that aren't loaded yet as well:
 * they come page by page while they are wanted. `report` is told why one didn't come.
 */
export function useAllMembers(
  chatId: string | null,
  isWanted: boolean,
  report: (error: unknown) => void,
): void {
  const client = ulmera();
  const { cursor = null, loading, hasFailed } = useRow(memberPages(client), chatId) ?? {};
  const isNext = isWanted && !loading && !hasFailed;
  useEffect(() => {
    if (chatId && isNext && cursor) loadMoreParticipants(client, chatId).catch(report);
  }, [client, chatId, isNext, cursor, report]);
}
