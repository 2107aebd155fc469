import type { CallRoom } from "@proto/ulmera/v1/domain/call_pb";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { ulmera } from "@/client/current-client";
import type { TableStore } from "@/lib/store/table-store";
import { uuidToString } from "@/schema/ids";

const longestWaitMs = 15_000;

/** The row as soon as the client knows it; null when it doesn't come. */
function waitForRow<Row>(table: TableStore<Row>, id: string): Promise<Row | null> {
  const known = table.get(id);
  if (known) return Promise.resolve(known);
  return new Promise((resolve) => {
    const finish = (row: Row | null) => {
      clearTimeout(timer);
      stopListening();
      resolve(row);
    };
    const timer = setTimeout(() => finish(null), longestWaitMs);
    const stopListening = table.listenKey(id, () => {
      const row = table.get(id);
      if (row) finish(row);
    });
  });
}

export const waitForChat = (chatId: string): Promise<Chat | null> =>
  waitForRow(ulmera().stores.chats, chatId);

/** After a reload chats are there at once, calls only with the first news of the service. */
export async function waitForCallOf({ callId }: Chat): Promise<CallRoom | null> {
  const id = uuidToString(callId);
  return id === null ? null : waitForRow(ulmera().stores.calls, id);
}
