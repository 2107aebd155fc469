/*
 * Shows, requests and cancels the deletion of the account that asks. Both changes run through
 * `change`, which has the owner proven before it opens the transaction that writes. Only the state
 * and the due time are set here; no account is removed.
 */
import { dayMs } from "@/lib/durations";
import type { Transaction } from "../core/transaction";
import { myAccount } from "./account";
import { type Account, accountOf } from "./accounts";
import type { Ask } from "./ask";
import { checkPassword } from "./check-password";
import { IdentityError } from "./errors";
import type { Handlers } from "./routes";
import { demandProof, spendProof } from "./security-flow/proofs";

const graceDays = 7;

export const deletionView = ({ deletion, deleteAtMs }: Account) => ({
  status: deletion,
  delete_at: deleteAtMs === null ? null : new Date(deleteAtMs).toISOString(),
  grace_days: graceDays,
});

/** Lets only the owner change the deletion: by the password, or by a check that was passed. */
async function proveOwner(ask: Ask): Promise<void> {
  // A password that was sent decides alone: if it's wrong, a proof token sent beside it isn't
  // looked at.
  if (ask.body.has("password")) {
    if (await checkPassword(ask, myAccount(ask), ask.body.text("password"))) return;
    throw new IdentityError("invalid_password");
  }
  const demanded = ask.transact((tx) =>
    spendProof(tx, ask.body.text("proof_token"), ask.me, "deletion")
      ? undefined
      : demandProof(tx, ask, ask.me, "deletion"),
  );
  // `demandProof` hands its error back as a value, so it is thrown only after the transaction has
  // returned.
  if (demanded) throw demanded;
}

/**
 * The account is read again after `work`, so the answer shows the new state.
 */
async function change(ask: Ask, work: (tx: Transaction) => void) {
  await proveOwner(ask);
  return ask.transact((tx) => {
    work(tx);
    return deletionView(accountOf(tx, ask.me) as Account);
  });
}

/**
 * Asks for no proof itself; that is up to the caller. Without a pending deletion it changes
 * nothing.
 */
export function cancelDeletion(tx: Transaction, accountId: string): void {
  tx.database.run(
    `UPDATE accounts SET deletion = 'cancelled', deleteAtMs = NULL
     WHERE id = ? AND deletion = 'pending'`,
    accountId,
  );
}

export const deletionHandlers: Handlers = {
  account: {
    getDeletion: (ask) => deletionView(myAccount(ask)),
    // Requested on day 0 it falls due on day 7, and a repeat on day 3 matches no row. After a
    // cancellation the seven days start anew.
    requestDeletion: (ask) =>
      change(ask, (tx) => {
        // Asking again doesn't put it off.
        tx.database.run(
          `UPDATE accounts SET deletion = 'pending', deleteAtMs = ?
           WHERE id = ? AND deletion != 'pending'`,
          tx.now + graceDays * dayMs,
          ask.me,
        );
      }),
    cancelDeletion: (ask) => change(ask, (tx) => cancelDeletion(tx, ask.me)),
  },
};
