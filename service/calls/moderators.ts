import { CallGrant } from "@proto/ulmera/v1/domain/call_pb";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";
import { wasGiven } from "./moderated-rights";
import { changeParticipant } from "./roster";

/**
 * Somebody whose roles don't let them moderate calls any more doesn't in those that they are in either,
 * unless another moderator gave them that right there.
 */
export function stopModerating(tx: Transaction, chats: readonly Chat[], userId: string): void {
  const right = CallGrant.MANAGE_PARTICIPANTS;
  for (const chat of chats) {
    const callId = idText(chat.callId);
    const [call, known] = [
      tx.tables.calls.get(callId),
      tx.tables.callParticipants.get(callId, userId),
    ];
    if (!call || !known?.grants.includes(right) || wasGiven(tx, callId, userId, right)) continue;
    const grants = known.grants.filter((grant) => grant !== right);
    changeParticipant(tx, { call, chat }, { ...known, grants });
  }
}
