/*
 * Stores a person, their settings and their saved-messages chat within the caller's transaction,
 * and returns the person's record.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import {
  PresenceMode,
  PrivacyAudience,
  type User,
  UserKind,
  UserSchema,
  UserSettingsSchema,
} from "@proto/ulmera/v1/domain/user_pb";
import { getIn, makeChat } from "../chats/membership";
import { idOf } from "../core/ids";
import type { Transaction } from "../core/transaction";

/** A person's first record, with open settings and a place for saved messages. */
export function makeUser(
  tx: Transaction,
  userId: string,
  fields: MessageInitShape<typeof UserSchema>,
): User {
  // The id stands after the spread, so `userId` wins over an id inside `fields`, while a kind or
  // presence mode given there replaces the defaults before it.
  const user = create(UserSchema, {
    kind: UserKind.HUMAN,
    presenceMode: PresenceMode.AUTO,
    ...fields,
    id: idOf(userId),
  });
  tx.tables.users.put(user);
  // The settings record doesn't name its user, so the key is passed beside it.
  tx.tables.settings.put(
    create(UserSettingsSchema, {
      privacyDm: PrivacyAudience.EVERYBODY,
      privacyCalls: PrivacyAudience.EVERYBODY,
      privacyInvites: PrivacyAudience.EVERYBODY,
      privacyPresence: PrivacyAudience.EVERYBODY,
      privacyForwards: PrivacyAudience.EVERYBODY,
      notifyPush: true,
    }),
    userId,
  );
  getIn(tx, makeChat(tx, { kind: ChatKind.SAVED, ownerUserId: user.id }), userId);
  return user;
}
