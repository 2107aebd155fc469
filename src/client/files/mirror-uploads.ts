/*
 * Keeps the list of transfers in step with the queue of outgoing messages, with an entry for each
 * attachment. A changed message is compared with its copy that was listed last: a new one starts
 * entries, a changed progress moves them, a vanished or rejected one ends them. The returned
 * function stops listening and cancels what is still active.
 */
import { PendingState } from "@/wire/phases";
import type { UlmeraClient } from "../current-client";
import type { PendingAttachment, PendingMessage } from "../queue/pending-message";
import { finishTransfer, progressTransfer, startTransfer, transfers } from "./transfers";

const uploadKey = (randomId: string, index: number) => `${randomId}:${index}:upload`;

const isRejected = (message?: PendingMessage) => message?.state === PendingState.Rejected;

/**
 * Progress is a fraction: 0.25 of 1000 bytes gives 250.
 */
const sentBytes = ({ progress, size }: PendingAttachment) => Math.round(progress * size);

/** Lists the files of outgoing messages among the transfers. */
export function mirrorUploadsToTransfers({ stores }: UlmeraClient): () => void {
  const { pendingMessages } = stores;
  /** The messages as they were listed last. */
  const listed = new Map<string, PendingMessage>();

  const follow = (randomId: string) => {
    // The earlier copy has to be read before the next lines overwrite or delete it. It also
    // supplies the attachments of a message that is gone.
    const [before, now] = [listed.get(randomId), pendingMessages.get(randomId)];
    if (now) listed.set(randomId, now);
    else listed.delete(randomId);
    for (const [index, attachment] of ((now ?? before)?.attachments ?? []).entries()) {
      const key = uploadKey(randomId, index);
      if (!now) finishUpload(key, attachment, isRejected(before));
      else if (!before) startUpload(key, attachment);
      else if (before.attachments?.[index]?.progress !== attachment.progress) {
        progressTransfer(key, sentBytes(attachment), attachment.size);
      }
      // A rejected message can still be in the table, so its entries end at the change of state.
      // One that is already rejected when first seen starts and ends in the same pass.
      if (isRejected(now) && !isRejected(before)) finishTransfer(key, "error");
    }
  };
  const followAll = () => {
    for (const randomId of new Set([...listed.keys(), ...pendingMessages.keys()])) follow(randomId);
  };

  followAll();
  // A microtask queued just before the stop still runs after it; the flag keeps it from starting
  // entries again.
  let isAttached = true;
  const stopListening = pendingMessages.listen((randomId) => {
    if (randomId !== undefined) follow(randomId);
    // A copy of another tab's table is emptied before it is filled: only the outcome counts.
    else queueMicrotask(() => isAttached && followAll());
  });
  return () => {
    isAttached = false;
    stopListening();
    endAll(listed);
  };
}

function startUpload(key: string, attachment: PendingAttachment): void {
  const { name, size: total } = attachment;
  startTransfer(key, { kind: "upload", name, received: sentBytes(attachment), total });
}

function finishUpload(key: string, attachment: PendingAttachment, isRejected: boolean): void {
  // With the message gone, its last progress tells the outcome: 1 is done, 0.8 is canceled, unless
  // it was rejected.
  const end = attachment.progress >= 1 ? "done" : "canceled";
  const [received, total] = [sentBytes(attachment), attachment.size];
  finishTransfer(key, isRejected ? "error" : end, { received, total });
}

/** The client stops, and its uploads with it: nobody else would ever end their entries. */
function endAll(listed: ReadonlyMap<string, PendingMessage>): void {
  for (const [randomId, { attachments = [] }] of listed) {
    for (const index of attachments.keys()) {
      const key = uploadKey(randomId, index);
      // Entries that have ended, such as those of a rejected message, keep their state.
      if (transfers.get(key)?.state === "active") finishTransfer(key, "canceled");
    }
  }
}
