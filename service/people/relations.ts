/*
 * Works out one person's rights towards another from blocks, settings and an existing direct chat.
 */
import type { MessageInitShape } from "@bufbuild/protobuf";
import { PrivacyAudience, type UserRelationSchema } from "@proto/ulmera/v1/domain/user_pb";
import { findDirectChat } from "../chats/membership";
import type { Transaction } from "../core/transaction";
import { allows, hasBlocked } from "./privacy";

/** What a person may do with another one. Who has blocked somebody themselves is refused nothing. */
export function relationTo(
  tx: Transaction,
  me: string,
  otherId: string,
): MessageInitShape<typeof UserRelationSchema> {
  const isOpen = !hasBlocked(tx, otherId, me);
  // An existing direct chat outweighs block and setting for messages, but not for invites.
  const hasChat = findDirectChat(tx, me, otherId) !== undefined;
  // Compared directly with NOBODY below, so CONTACTS still gives `canDm` to a non-contact, while
  // `dmInstant` goes by `allows`.
  const privacy = tx.tables.settings.get(otherId)?.privacyDm;
  return {
    blockedByMe: hasBlocked(tx, me, otherId),
    canDm: hasChat || (isOpen && privacy !== PrivacyAudience.NOBODY),
    dmInstant: hasChat || (isOpen && allows(tx, otherId, "privacyDm", me)),
    canInvite: isOpen && allows(tx, otherId, "privacyInvites", me),
  };
}
