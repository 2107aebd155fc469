import { hashWith, newCode, newSecret } from "../../core/secrets";
import type { Transaction } from "../../core/transaction";
import { type Account, accountOf } from "../accounts";
import type { Ask } from "../ask";
import { codeMail } from "../mails";
import type { Settings } from "../public-config";
import { factorsOf, offeredFactors } from "./factors";
import { canMakePasskeys } from "./passkeys";
import { attempts, type SecurityFlow, type SentCode, type Surroundings, stepOf } from "./steps";

/** A flow at work: within one transaction, for one request. `id` is the flow's. */
export type Run = { tx: Transaction; ask: Ask; id: string; settings: Settings };

const resendAfterMs = 30_000;

export function surroundings(
  { tx, ask, settings }: Run,
  { accountId }: SecurityFlow,
): Surroundings {
  const account = accountOf(tx, accountId);
  const factors = factorsOf(tx, accountId);
  const offered = account ? offeredFactors(account, factors) : [];
  return {
    hasFactor: offered.length > 0,
    hasPhoneFactor: offered.some(({ id }) => id === "phone"),
    hasRecoveryCodes: factors.some(({ type }) => type === "recovery_code"),
    canMakePasskeys: canMakePasskeys(ask.origin),
    canSignInByPhone: settings.methods.includes("phone"),
    isDeletionPending: account?.deletion === "pending",
  };
}

/** Where a code goes. */
export function addressOf(
  to: SentCode["to"],
  { newPhone }: SecurityFlow,
  account: Account | undefined,
): string {
  return { email: account?.email, phone: account?.phone, new_phone: newPhone }[to] ?? "";
}

export function sendCode(
  { tx, ask, id }: Run,
  flow: SecurityFlow,
  to: SentCode["to"],
): SecurityFlow {
  const code = newCode();
  const address = addressOf(to, flow, accountOf(tx, flow.accountId));
  const channel = to === "email" ? "email" : "sms";
  ask.send(codeMail(flow.language, { to: address, channel }, code));
  return {
    ...flow,
    code: { to, hash: hashWith(id, code), resendAtMs: tx.now + resendAfterMs },
  };
}

/** Brings a flow to where it waits for the person: ended, or with a code on its way. */
export function progress(run: Run, flow: SecurityFlow): SecurityFlow {
  if (flow.status !== "pending") return flow;
  if (run.tx.now >= flow.expiresAtMs) return { ...flow, status: "expired" };
  switch (stepOf(flow, surroundings(run, flow))) {
    case "verify_contact":
    case "verify_identity":
      return flow.code ? flow : sendCode(run, flow, "email");
    case "verify_mfa":
      return flow.passkeyChallenge ? flow : { ...flow, passkeyChallenge: newSecret() };
    case "review":
      // Signing in asks for nothing but the check itself.
      return flow.scenario === "sign_in" ? complete(flow, "sign_in_approved") : flow;
    default:
      return flow;
  }
}

export const complete = (
  flow: SecurityFlow,
  outcome: SecurityFlow["outcome"] = null,
): SecurityFlow => ({ ...flow, status: "completed", outcome, code: null, passkeyChallenge: "" });

/** A wrong answer. Who gives too many needs support. */
export const countMistake = (flow: SecurityFlow): SecurityFlow => ({
  ...flow,
  attemptsLeft: flow.attemptsLeft - 1,
  error: "invalid_code",
});

/** What a right answer leaves behind. */
export const forgetMistakes = { attemptsLeft: attempts, code: null, passkeyChallenge: "" };
