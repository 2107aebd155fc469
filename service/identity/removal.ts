import { create } from "@bufbuild/protobuf";
import {
  PrivacyAudience,
  UserKind,
  UserSchema,
  UserSettingsSchema,
} from "@proto/ulmera/v1/domain/user_pb";
import type { DueJob } from "../core/due-work";
import type { Engine } from "../core/engine";
import { idOf } from "../core/ids";
import type { Transaction } from "../core/transaction";
import { settleInvite } from "../invites/settle";
import { endAt } from "../people/endings";
import { releaseHandle } from "../people/handles";
import { saveUser } from "../people/peers";
import { withdrawFiles } from "../records/withdrawn-files";
import { removeFlowsOf } from "./security-flow/flow-store";
import { endSessions } from "./sessions";

const closed = PrivacyAudience.NOBODY;

/** Only a nameless record stays of the person, under the messages that others keep. */
function removeAccount(tx: Transaction, id: string): void {
  const { tables, database } = tx;
  endSessions(tx, id);
  for (const invite of tables.invites.where("sender = ? OR receiver = ?", id, id)) {
    settleInvite(tx, invite);
  }
  for (const table of ["contacts", "blocks", "folders", "drafts", "scheduled", "notifications"]) {
    tables[table as "contacts"].deleteWhere("user = ?", id);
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
  const user = tables.users.get(id);
  if (user) {
    releaseHandle(tx, user);
    if (user.avatarFileId) withdrawFiles(tx, { fileIds: [user.avatarFileId] });
  }
  endAt(tx, id, "status", 0n);
  endAt(tx, id, "presence", 0n);
  saveUser(tx, create(UserSchema, { id: idOf(id), kind: UserKind.HUMAN, deleted: true }));
  for (const sql of [
    "DELETE FROM accounts WHERE id = ?",
    "DELETE FROM devices WHERE account = ?",
    "DELETE FROM incidents WHERE account = ?",
    "DELETE FROM friend_invites WHERE account = ?",
    "DELETE FROM email_changes WHERE account = ?",
    "DELETE FROM factors WHERE account = ?",
  ]) {
    database.run(sql, id);
  }
  removeFlowsOf(tx, id);
}

/** Accounts whose owners wanted them gone and didn't change their minds. */
export const accountRemovals = (engine: Engine): DueJob => ({
  next: () =>
    engine.database.one<{ atMs: number | null }>("SELECT MIN(deleteAtMs) AS atMs FROM accounts")
      ?.atMs ?? null,
  run: (now) => {
    const due = engine.database.all<{ id: string }>(
      "SELECT id FROM accounts WHERE deleteAtMs <= ?",
      now,
    );
    for (const { id } of due) engine.transact((tx) => removeAccount(tx, id));
  },
});
