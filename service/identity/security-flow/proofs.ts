import type { Transaction } from "../../core/transaction";
import type { Ask } from "../ask";
import { IdentityError } from "../errors";
import { returnPage } from "../links";
import { createFlow, findFlow, giveToken, removeFlow, saveFlow } from "./flow-store";
import type { Outcome } from "./steps";

/** Before what a person may be asked to prove themselves, and how the flow for it ends well. */
const outcomes = {
  sign_in: "sign_in_approved",
  deletion: "deletion_authorized",
} as const satisfies Record<string, Outcome>;
export type Purpose = keyof typeof outcomes;

/** Asks for a check: the error to answer with. Its token becomes the proof once it is passed. */
export function demandProof(
  tx: Transaction,
  ask: Ask,
  accountId: string,
  purpose: Purpose,
): IdentityError {
  const { id } = createFlow(tx, {
    scenario: purpose,
    accountId,
    language: ask.language,
    page: returnPage(ask.body.text("redirect_to"), ask.origin),
  });
  return new IdentityError("step_up_required", {
    details: { security_flow_token: giveToken(tx, id) },
  });
}

/** The person passed the check. */
export function approveProof(tx: Transaction, token: string): void {
  const stored = findFlow(tx, token);
  if (!stored) throw new Error("There is no such check.");
  const { flow } = stored;
  const outcome = outcomes[flow.scenario as Purpose];
  saveFlow(tx, { ...stored, flow: { ...flow, status: "completed", outcome } });
}

/** Whether the token proves it; each one is good once. */
export function spendProof(
  tx: Transaction,
  token: string,
  accountId: string,
  purpose: Purpose,
): boolean {
  const stored = findFlow(tx, token);
  if (!stored) return false;
  const { outcome, expiresAtMs, accountId: owner } = stored.flow;
  if (owner !== accountId || outcome !== outcomes[purpose] || expiresAtMs <= tx.now) return false;
  removeFlow(tx, stored.id);
  return true;
}
