import { create } from "@bufbuild/protobuf";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import {
  type EphemeralEvent,
  EphemeralEvent_CallShownSchema,
  EphemeralEventSchema,
} from "@proto/ulmera/v1/events/ephemeral_pb";
import { isMember, rootOf } from "../chats/access";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";
import { bundleFor } from "../records/bundle";

/*
 * People who came into a call by its link get none of its chat's events. So the state of the call is
 * sent to them as a whole, again at every change.
 */

function shown(tx: Transaction, chat: Chat): EphemeralEvent {
  const { tables } = tx;
  const { callId } = chat;
  const { soundpackId } = rootOf(tx, chat);
  const call = tables.calls.get(idText(callId));
  const value = create(EphemeralEvent_CallShownSchema, {
    call: call && { ...call, soundpackId },
    participants: tables.callParticipants.where("call = ? ORDER BY rowid", idText(callId)),
  });
  value.bundle = bundleFor(tables, EphemeralEvent_CallShownSchema, value);
  return create(EphemeralEventSchema, { kind: { case: "callShown", value } });
}

/** Something about the chat's call has changed. */
export function tellOutsiders(tx: Transaction, { callId }: Chat): void {
  const id = idText(callId);
  tx.atEnd(`call ${id}`, () => {
    const chat = tx.tables.chats.first("call = ?", id);
    if (!chat) return;
    const people = tx.tables.callParticipants.where("call = ?", id).map(({ userId }) => userId);
    const outsiders = people.map(idText).filter((userId) => !isMember(tx, chat, userId));
    if (outsiders.length === 0) return;
    const event = shown(tx, chat);
    for (const userId of outsiders) tx.outcome.ephemeral.push({ to: { userId }, event });
  });
}

/** The calls that somebody is in as an outsider: what was sent while they weren't connected is lost. */
export const callsShownTo = (tx: Transaction, userId: string): EphemeralEvent[] =>
  tx.tables.callParticipants
    .where("user = ?", userId)
    .flatMap(({ callId }) => tx.tables.chats.first("call = ?", idText(callId)) ?? [])
    .filter((chat) => !isMember(tx, chat, userId))
    .map((chat) => shown(tx, chat));
