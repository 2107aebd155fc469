/*
 * Builds the row of a queued message in the shape of a delivered one, so that a list can show both
 * alike. The request supplies words, files, reply and thread, and the queue entry supplies random
 * id, time, state and attachments. The two helpers at the end turn a requested poll or checklist
 * into the kind that goes with a message. Nothing is stored here: each call makes new objects, so
 * whoever needs a row to stay the same has to keep it.
 */
import { create } from "@bufbuild/protobuf";
import { MessageSchema, PollSchema, TodoSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import type { SendMessageRequest } from "@proto/ulmera/v1/rpc/timeline_pb";
import type { PendingMessage } from "@/client/queue/pending-message";
import { uuidFromString, uuidToString } from "@/schema/ids";
import { type RecordsById, recordOf } from "@/text/records";
import { PendingState } from "@/wire/phases";
import type { MessageRow } from "./message-row";

/** A message that is on its way, as it will look once it is there. */
export function pendingOutboxRow(
  pending: PendingMessage,
  selfId: string | null,
  users: RecordsById<User>,
): MessageRow {
  const { request, randomId, queuedAtMs, state } = pending;
  const { replyToMsgId, replyQuote: quote, groupedId, threadRootMsgId, text } = request;
  // All that is queued has 0n as its `msgId`, so the random id has to tell the rows apart. Files
  // that have no id yet are left out of `fileIds`. Any state but Rejected shows as pending.
  return {
    key: `p:${randomId}`,
    msgId: 0n,
    message: create(MessageSchema, {
      timelineId: request.target?.to.case === "timelineId" ? request.target.to.value : undefined,
      senderUserId: selfId === null ? undefined : uuidFromString(selfId),
      createdAtMs: BigInt(queuedAtMs),
      text,
      fileIds: request.files.flatMap(({ fileId }) => fileId ?? []),
      reply: replyToMsgId === undefined ? undefined : { toMsgId: replyToMsgId, quote },
      groupedId,
      threadRootMsgId,
    }),
    isOwn: true,
    senderId: selfId,
    sender: recordOf(users, selfId),
    reactions: [],
    poll: request.poll && pollOf(request.poll),
    todo: request.todo && todoOf(request.todo),
    groupedId: uuidToString(groupedId) ?? undefined,
    sendState: state === PendingState.Rejected ? "failed" : "pending",
    sendError: pending.error,
    pendingRandomId: randomId,
    pendingAttachments: pending.attachments,
  };
}

/**
 * The request has bare texts, so an option's place becomes its id: the first gets 0, the second 1.
 */
const pollOf = ({ options, ...poll }: NonNullable<SendMessageRequest["poll"]>) =>
  create(PollSchema, {
    question: poll.question,
    options: options.map((text, optionId) => ({ optionId, text })),
    multipleChoice: poll.multipleChoice,
    publicVoters: poll.publicVoters,
  });

/**
 * Items are numbered by their place from 0, like a poll's options.
 */
const todoOf = ({ items, ...todo }: NonNullable<SendMessageRequest["todo"]>) =>
  create(TodoSchema, {
    title: todo.title,
    items: items.map((title, itemId) => ({ itemId, title })),
    othersCanAppend: todo.othersCanAppend,
    othersCanComplete: todo.othersCanComplete,
  });
