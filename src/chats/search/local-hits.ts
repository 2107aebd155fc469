import { ulmera } from "@/client/current-client";
import { folderRows } from "@/derived/chats/chat-list";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { useDerived } from "@/lib/store/hooks";
import { navigationState } from "@/shell/navigation/navigation-state";
import { holdsSought } from "@/text/holds-sought";

const mostLocalHits = 12;

export const areSameRows = (a: readonly ChatListRow[], b: readonly ChatListRow[]): boolean =>
  a.length === b.length && a.every((row, index) => row === b[index]);

/** The chats of the open folder whose names have the letters. */
export function useLocalHits(query: string, isScoped: boolean): readonly ChatListRow[] {
  const readHits = () => {
    if (isScoped) return [];
    return folderRows(ulmera(), navigationState.get().activeFolderId)
      .get()
      .filter(({ title }) => holdsSought(title, query))
      .slice(0, mostLocalHits);
  };
  return useDerived(readHits, [query, isScoped], areSameRows);
}
