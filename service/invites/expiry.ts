import type { DueJob } from "../core/due-work";
import type { Engine } from "../core/engine";
import { settleInvite } from "./settle";

/** Links stay in their list as expired. */
const isOpen = "expires > 0 AND kind NOT IN ('chatLink', 'callLink')";

/** Ends invitations and requests that nobody has answered in time. */
export const inviteExpiry = (engine: Engine): DueJob => ({
  next: () =>
    engine.database.one<{ atMs: number | null }>(
      `SELECT MIN(expires) AS atMs FROM invites WHERE ${isOpen}`,
    )?.atMs ?? null,
  run: (now) =>
    engine.transact((tx) => {
      for (const invite of tx.tables.invites.where(`${isOpen} AND expires <= ?`, now)) {
        settleInvite(tx, invite);
      }
    }),
});
