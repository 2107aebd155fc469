import { create } from "@bufbuild/protobuf";
import {
  PrivacyAudience,
  type User,
  UserSchema,
  UserSettingsSchema,
} from "@proto/ulmera/v1/domain/user_pb";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";
import { settleInvite } from "../invites/settle";
import { withdrawFiles } from "../records/withdrawn-files";
import { endAt } from "./endings";
import { releaseHandle } from "./handles";
import { saveUser } from "./peers";

const closed = PrivacyAudience.NOBODY;

/** Only a nameless record stays of a person or bot, under the messages that others keep. */
export function leaveNamelessRecord(tx: Transaction, user: User): void {
  const { tables } = tx;
  const id = idText(user.id);
  for (const invite of tables.invites.where("sender = ? OR receiver = ?", id, id)) {
    settleInvite(tx, invite);
  }
  const { contacts, blocks, folders, drafts, scheduled, notifications, rsvps } = tables;
  for (const own of [contacts, blocks, folders, drafts, scheduled, notifications, rsvps]) {
    own.deleteWhere("user = ?", id);
  }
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
  releaseHandle(tx, user);
  if (user.avatarFileId) withdrawFiles(tx, { fileIds: [user.avatarFileId] });
  endAt(tx, id, "status", 0n);
  endAt(tx, id, "presence", 0n);
  saveUser(tx, create(UserSchema, { id: user.id, kind: user.kind, deleted: true }));
}
