/*
 * Removes an account while keeping a bare record of it for what others still hold. Personal rows,
 * invitations, handle, avatar and timed endings go first, then the emptied user record is saved,
 * and only after that are the chats left. Everything runs in the caller's transaction.
 */
import { create } from "@bufbuild/protobuf";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import {
  PrivacyAudience,
  type User,
  UserSchema,
  UserSettingsSchema,
} from "@proto/ulmera/v1/domain/user_pb";
import { isCommunity } from "../chats/access";
import { leave } from "../chats/joining";
import { removeChat } from "../chats/removal";
import { passOn } from "../chats/succession";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";
import { settleInvite } from "../invites/settle";
import { withdrawFiles } from "../records/withdrawn-files";
import { chatsOfMember } from "../sync/my-streams";
import { endAt } from "./endings";
import { releaseHandle } from "./handles";
import { saveUser } from "./peers";

const closed = PrivacyAudience.NOBODY;

/** Takes a person or bot out of everything: only a nameless record stays, under what others keep. */
export function leaveForGood(tx: Transaction, user: User): void {
  // First of all: those who share a chat with them hear of it.
  leaveNamelessRecord(tx, user);
  const userId = idText(user.id);
  for (const chat of chatsOfMember(tx, userId)) {
    // The chat of kind SAVED is removed whole. A community is left only if passOn returns true,
    // and chats of other kinds are not touched here.
    if (chat.kind === ChatKind.SAVED) removeChat(tx, chat);
    else if (isCommunity(chat) && passOn(tx, chat, userId)) leave(tx, chat, userId);
  }
}

function leaveNamelessRecord(tx: Transaction, user: User): void {
  const { tables } = tx;
  const id = idText(user.id);
  for (const invite of tables.invites.where("sender = ? OR receiver = ?", id, id)) {
    settleInvite(tx, invite);
  }
  const { contacts, blocks, folders, drafts, scheduled, notifications, rsvps } = tables;
  for (const own of [contacts, blocks, folders, drafts, scheduled, notifications, rsvps]) {
    own.deleteWhere("user = ?", id);
  }
  // The settings are replaced, not deleted: every audience is closed, and earlier choices such as
  // mail kinds and language are gone.
  tables.settings.put(
    create(UserSettingsSchema, {
      privacyDm: closed,
      privacyCalls: closed,
      privacyInvites: closed,
      privacyPresence: closed,
      privacyForwards: closed,
    }),
    id,
  );
  // Needs the old record, since the one saved below has no handle.
  releaseHandle(tx, user);
  if (user.avatarFileId) withdrawFiles(tx, { fileIds: [user.avatarFileId] });
  // Without this, the job for endings would later save this user once more when the time came.
  endAt(tx, id, "status", 0n);
  endAt(tx, id, "presence", 0n);
  saveUser(tx, create(UserSchema, { id: user.id, kind: user.kind, deleted: true }));
}
