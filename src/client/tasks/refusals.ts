import type { TableStore } from "@/lib/store/table-store";
import type { Unsubscribe } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { PendingState } from "@/wire/phases";
import type { PendingMessage } from "../queue/pending-message";
import type { Notify } from "./notices";

/** How long the tab where a message was written has to speak first; it may be gone. */
const PATIENCE_MS = 1000;

export type RefusalOptions = {
  /** In all tabs the same. */
  pendingMessages: TableStore<PendingMessage>;
  isWrittenHere(randomId: string): boolean;
  isMaster(): boolean;
  /** Asks the master for the word about a message, or a whole album. Only one tab gets it, once. */
  claim(id: string): Promise<boolean>;
  notify: Notify;
};

/**
 * Tells the user that a message was refused: where they wrote it, else in the master, and once. Every
 * start tries it again.
 */
export function announceRefusals(options: RefusalOptions): Unsubscribe {
  const { pendingMessages, isWrittenHere, isMaster, claim, notify } = options;
  const noticed = new Set<string>();
  let isOver = false;

  const announce = async (randomId: string) => {
    const { error, request } = pendingMessages.get(randomId) ?? {};
    if (!error || isOver) return;
    const albumId = uuidToString(request?.groupedId);
    // When the master goes, the next one sends the message again.
    const isFirst = await claim(albumId ?? randomId).catch(() => false);
    if (isFirst && !isOver) notify({ kind: "messageRejected", randomId, error });
  };
  const follow = (randomId: string) => {
    const message = pendingMessages.get(randomId);
    if (!message) noticed.delete(randomId);
    if (message?.state !== PendingState.Rejected || noticed.has(randomId)) return;
    noticed.add(randomId);
    if ((message.refusals ?? 1) > 1) return;
    if (isWrittenHere(randomId)) void announce(randomId);
    else if (isMaster()) setTimeout(() => void announce(randomId), PATIENCE_MS);
  };
  const stopListening = pendingMessages.listen((changed) => {
    const randomIds = changed === undefined ? [...pendingMessages.keys(), ...noticed] : [changed];
    for (const randomId of randomIds) follow(randomId);
  });
  return () => {
    isOver = true;
    stopListening();
  };
}
