import type { UlmeraClient } from "@/client/current-client";
import { OneByOne } from "@/lib/one-by-one";
import { uuidToString } from "@/schema/ids";

const changes = new OneByOne();

/**
 * Puts a chat at a folder's end, or takes it out. Only whole folders can be saved: the changes go one
 * after another, else the second of two quick ones would undo the first.
 */
export function putInFolder(
  { chats, stores }: UlmeraClient,
  folderId: string,
  chatId: string,
  isIn: boolean,
): Promise<unknown> {
  return changes.run(async () => {
    const folder = stores.folders.get(folderId);
    if (!folder) return;
    const { title, emoji, ord } = folder;
    const others = folder.chatIds
      .flatMap((id) => uuidToString(id) ?? [])
      .filter((id) => id !== chatId);
    const chatIds = isIn ? [...others, chatId] : others;
    await chats.upsertFolder({ folderId, title, emoji, ord, chatIds });
  });
}
