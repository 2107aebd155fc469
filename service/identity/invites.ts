/*
 * Lets a member invite people by email, list those invites and withdraw them, and tells whether a
 * token opens a registration. Creating an invite stores only the hash of its token; the clear one
 * goes out in the mailed link and in the answer, and can't be read back later. isInviteValid has
 * to be asked before redeemInvite, which checks less. The handlers that write use ask.transact, so
 * the quota is counted and the row inserted on the same transaction object.
 */
import { dayMs } from "@/lib/durations";
import { newSecret, secretHash } from "../core/secrets";
import type { Transaction } from "../core/transaction";
import { accountByEmail, isEmail, normalEmail } from "./accounts";
import type { Ask } from "./ask";
import { IdentityError } from "./errors";
import { inviteLink, returnPage } from "./links";
import { inviteMail } from "./mails";
import type { Handlers } from "./routes";

/** Invitations of people who have no account yet. `token` is a hash. */
export const inviteLayout = `
  CREATE TABLE friend_invites (
    id TEXT PRIMARY KEY, account TEXT, email TEXT, token TEXT UNIQUE, usedBy TEXT, expiresAtMs INTEGER
  ) WITHOUT ROWID;
  CREATE INDEX friend_invites_of_account ON friend_invites (account);
`;

type InviteRow = { id: string; email: string };

/** How many people one member may invite. Whoever doesn't come gives the place back. */
const cap = 5;
const lifetimeMs = 30 * dayMs;

/**
 * A place is taken by an invite that was used or can still be used; an expired, unused row may
 * stay in the table but isn't counted. With two used, one pending and one expired, `used` is 3 and
 * `left` is 2.
 */
function invitesOf({ database, now }: Transaction, accountId: string) {
  const rows = database.all<InviteRow>(
    `SELECT id, email FROM friend_invites
      WHERE account = ? AND (usedBy IS NOT NULL OR expiresAtMs > ?) ORDER BY id DESC`,
    accountId,
    now,
  );
  const quota = { cap, used: rows.length, left: Math.max(0, cap - rows.length) };
  return { invites: rows.map(({ id, email }) => ({ id, email })), quota };
}

function createInvite(tx: Transaction, ask: Ask) {
  const email = normalEmail(ask.body.text("email"));
  if (!isEmail(email)) throw new IdentityError("invalid_email");
  if (accountByEmail(tx, email)) throw new IdentityError("email_taken");
  if (!invitesOf(tx, ask.me).quota.left) throw new IdentityError("invite_quota_exceeded");
  const [id, token] = [tx.newId(), `inv_${newSecret()}`];
  tx.database.run(
    "INSERT INTO friend_invites (id, account, email, token, expiresAtMs) VALUES (?, ?, ?, ?, ?)",
    id,
    ask.me,
    email,
    secretHash(token),
    tx.now + lifetimeMs,
  );
  const link = inviteLink(returnPage(ask.body.text("redirect_to"), ask.origin), token);
  const inviter = tx.tables.users.get(ask.me)?.displayName ?? "";
  ask.send(inviteMail(ask.language, email, inviter, link));
  // The quota is read again after the insert, so it already counts the new invite.
  return { invite: { id, invite_token: token, email }, quota: invitesOf(tx, ask.me).quota };
}

/** Whether somebody with this address may register with the invite. */
export const isInviteValid = (
  { database, now }: Transaction,
  token: string,
  email: string,
): boolean =>
  database.one(
    `SELECT id FROM friend_invites
      WHERE token = ? AND email = ? AND usedBy IS NULL AND expiresAtMs > ?`,
    secretHash(token),
    email,
    now,
  ) !== undefined;

/**
 * Looks at neither expiry nor address. A token that is unknown or already used changes nothing and
 * raises no error.
 */
export function redeemInvite(tx: Transaction, token: string, accountId: string): void {
  tx.database.run(
    "UPDATE friend_invites SET usedBy = ? WHERE token = ? AND usedBy IS NULL",
    accountId,
    secretHash(token),
  );
}

/** One that was used stays: it has its guest. */
function revokeInvite({ database }: Transaction, ask: Ask): undefined {
  const revoked = database.run(
    "DELETE FROM friend_invites WHERE id = ? AND account = ? AND usedBy IS NULL",
    ask.param("invite_id"),
    ask.me,
  );
  // Somebody else's invite, a used one and an unknown id all get the same answer.
  if (!revoked) throw new IdentityError("not_found");
}

export const inviteHandlers: Handlers = {
  invites: {
    list: (ask) => ask.look((tx) => invitesOf(tx, ask.me)),
    create: (ask) => ask.transact((tx) => createInvite(tx, ask)),
    revoke: (ask) => ask.transact((tx) => revokeInvite(tx, ask)),
  },
};
