import type { Engine } from "../core/engine";
import { idText } from "../core/ids";
import { plainLine } from "../core/texts";
import type { Transaction } from "../core/transaction";
import { makeUser } from "../people/new-user";
import { endAuthFlows } from "./auth-flow/flow-store";
import { IdentityError, type Language } from "./errors";
import { endProvenFlows } from "./security-flow/flow-store";

export const accountLayout = `
  CREATE TABLE accounts (
    id TEXT PRIMARY KEY, email TEXT UNIQUE, phone TEXT UNIQUE, password TEXT,
    secondFactor INTEGER DEFAULT 0,
    deletion TEXT DEFAULT 'none', deleteAtMs INTEGER
  ) WITHOUT ROWID;
`;

export type Account = {
  /** The same as the user's. */
  id: string;
  email: string;
  phone: string | null;
  password: string;
  secondFactor: number;
  deletion: "none" | "pending" | "cancelled";
  deleteAtMs: number | null;
};

/** What can be read from: the engine, or a running transaction. */
export type Reader = Pick<Engine | Transaction, "database" | "tables">;

export const normalEmail = (text: string): string => text.trim().toLowerCase();
export const isEmail = (text: string): boolean => /^[^\s@\p{Cc}]+@[^\s@\p{Cc}]+$/u.test(text);
export const normalPhone = (text: string): string => text.replace(/[\s()-]/g, "");

export const accountOf = ({ database }: Reader, id: string): Account | undefined =>
  database.one<Account>("SELECT * FROM accounts WHERE id = ?", id);

export const accountByEmail = ({ database }: Reader, email: string): Account | undefined =>
  database.one<Account>("SELECT * FROM accounts WHERE email = ?", normalEmail(email));

export const accountByPhone = ({ database }: Reader, phone: string): Account | undefined =>
  database.one<Account>("SELECT * FROM accounts WHERE phone = ?", normalPhone(phone));

/** The account behind what somebody typed: an e-mail address, a phone number or a user name. */
export function findAccount(reader: Reader, typed: string): Account | undefined {
  if (/^\+?\d{5,}$/.test(normalPhone(typed))) return accountByPhone(reader, typed);
  if (isEmail(typed.trim())) return accountByEmail(reader, typed);
  const handle = typed.trim().replace(/^@/, "").toLowerCase();
  const user = handle && reader.tables.users.first("handle = ?", handle);
  return user ? accountOf(reader, idText(user.id)) : undefined;
}

export type NewAccount = {
  email: string;
  /** As `hashPassword` makes it. */
  password: string;
  phone?: string;
  name?: string;
  handle?: string;
};

/** Makes an account together with its user, so that every access token has one. */
export function createAccount(tx: Transaction, fields: NewAccount): Account {
  const email = normalEmail(fields.email);
  if (accountByEmail(tx, email)) throw new IdentityError("email_taken");
  const id = tx.newId();
  tx.database.run(
    "INSERT INTO accounts (id, email, phone, password) VALUES (?, ?, ?, ?)",
    id,
    email,
    fields.phone ? normalPhone(fields.phone) : null,
    fields.password,
  );
  const name = plainLine(fields.name ?? "") || email.slice(0, email.indexOf("@"));
  const displayName = [...name].slice(0, 64).join("");
  makeUser(tx, id, { displayName, handle: fields.handle });
  return accountOf(tx, id) as Account;
}

/**
 * Whoever has begun to sign in or to recover the account meanwhile has to begin again. `securityFlow`:
 * the one that sets the password and goes on.
 */
export function setPassword(
  tx: Transaction,
  accountId: string,
  password: string,
  securityFlow = "",
): void {
  tx.database.run("UPDATE accounts SET password = ? WHERE id = ?", password, accountId);
  endFlowsOf(tx, accountId, securityFlow);
}

/** Ends what was begun for the account: its password or its address is no longer what it was. */
export function endFlowsOf(tx: Transaction, accountId: string, securityFlow = ""): void {
  endAuthFlows(tx, accountId);
  endProvenFlows(tx, accountId, securityFlow);
}

export function setPhone(tx: Transaction, accountId: string, phone: string): void {
  tx.database.run("UPDATE accounts SET phone = ? WHERE id = ?", phone, accountId);
}

/** The language of later mails and errors, until the person chooses one in the settings. */
export function rememberLanguage(tx: Transaction, accountId: string, locale: Language): void {
  const settings = tx.tables.settings.get(accountId);
  if (settings && !settings.locale) tx.tables.settings.put({ ...settings, locale }, accountId);
}

/** The account as its owner's client sees it. */
export const accountView = (reader: Reader, { id, email }: Account) => ({
  id,
  email,
  name: reader.tables.users.get(id)?.displayName ?? "",
  kind: "human",
  status: "active",
});
