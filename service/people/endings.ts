import { PresenceMode, type User } from "@proto/ulmera/v1/domain/user_pb";
import type { DueJob } from "../core/due-work";
import type { Engine } from "../core/engine";
import type { Transaction } from "../core/transaction";
import { saveUser } from "./peers";

/** When a person's status or presence mode ends by itself. */
export const endingLayout = `
  CREATE TABLE endings (user TEXT, what TEXT, atMs INTEGER, PRIMARY KEY (user, what)) WITHOUT ROWID;
  CREATE INDEX endings_by_time ON endings (atMs);
`;

/** What people set for a while, and how it looks afterwards. */
const after = {
  presence: (user: User): User => ({ ...user, presenceMode: PresenceMode.AUTO }),
  status: (user: User): User => ({
    ...user,
    statusEmoji: "",
    statusText: "",
    statusExpiresAtMs: undefined,
  }),
};
type Temporary = keyof typeof after;

/** Notes the end of what a person has just set; 0 for none. */
export function endAt(tx: Transaction, userId: string, what: Temporary, atMs: bigint): void {
  tx.database.run("DELETE FROM endings WHERE user = ? AND what = ?", userId, what);
  if (atMs > 0) {
    tx.database.run("INSERT INTO endings (user, what, atMs) VALUES (?, ?, ?)", userId, what, atMs);
  }
}

/** Ends what people have set for a while. */
export const endings = (engine: Engine): DueJob => ({
  next: () =>
    engine.database.one<{ atMs: number | null }>("SELECT MIN(atMs) AS atMs FROM endings")?.atMs ??
    null,
  run: (now) =>
    engine.transact((tx) => {
      const due = tx.database.all<{ user: string; what: Temporary }>(
        "SELECT user, what FROM endings WHERE atMs <= ?",
        now,
      );
      for (const { user: userId, what } of due) {
        endAt(tx, userId, what, 0n);
        const user = tx.tables.users.get(userId);
        if (user) saveUser(tx, after[what](user));
      }
    }),
});
