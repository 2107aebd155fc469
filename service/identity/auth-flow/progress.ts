import type { Transaction } from "../../core/transaction";
import { accountOf, createAccount, rememberLanguage, setPassword } from "../accounts";
import type { Ask } from "../ask";
import { isTrusted, noteDevice } from "../devices";
import { IdentityError } from "../errors";
import { isInviteValid, redeemInvite } from "../invites";
import { flowLink } from "../links";
import { codeMail } from "../mails";
import type { Settings } from "../public-config";
import { endSessions, type Sessions } from "../sessions";
import { makeChallenge } from "./challenge";
import { isAccessApproved } from "./flow-store";
import { type Flow, nextStep, type Step, type Surroundings } from "./steps";

/** A flow at work: within one transaction, for one request. */
export type Run = {
  tx: Transaction;
  ask: Ask;
  token: string;
  settings: Settings;
  sessions: Sessions;
};

const sessionOfferedMs = 10 * 60_000;

/** Brings a flow to its next step: sends the code that it waits for, or completes it. */
export function progress(run: Run, flow: Flow): Flow {
  if (flow.status !== "pending") return flow;
  if (run.tx.now >= flow.expiresAtMs) return { ...flow, status: "expired", step: null };
  const next = nextStep(flow, surroundings(run, flow));
  if (!next) return complete(run, flow);
  const { step, error = flow.error } = next;
  const moved = { ...flow, step, error };
  if (!isCodeStep(step)) return { ...moved, challenge: null };
  return flow.challenge?.step === step ? moved : sendCode(run, moved, step);
}

function surroundings({ tx, ask, settings }: Run, flow: Flow): Surroundings {
  return {
    registration: settings.registration,
    isInviteValid: isInviteValid(tx, flow.invite, flow.email),
    isAccessApproved: isAccessApproved(tx, flow.email),
    needsFactor:
      accountOf(tx, flow.accountId)?.secondFactor === 1 &&
      !isTrusted(tx, flow.accountId, ask.deviceToken),
  };
}

type CodeStep = "verify_email" | "verify_phone" | "mfa_required";
export const isCodeStep = (step: Step | null): step is CodeStep =>
  step === "verify_email" || step === "verify_phone" || step === "mfa_required";

export function sendCode({ tx, ask, token }: Run, flow: Flow, step: CodeStep): Flow {
  const channel = step === "verify_phone" ? "sms" : "email";
  const { challenge, code, linkToken } = makeChallenge(token, { step, channel }, tx.now);
  const account = accountOf(tx, flow.accountId);
  if (flow.kind !== "signup" && !account) {
    // An address that nobody has looks the same, but waits for a code that doesn't exist.
    return { ...flow, challenge: { ...challenge, code: "", linkToken: "" } };
  }
  const to = {
    verify_email: flow.email,
    verify_phone: flow.phone,
    mfa_required: account?.email ?? "",
  }[step];
  const link = step === "verify_email" ? flowLink(flow.page, token, linkToken) : undefined;
  ask.send(codeMail(flow.language, { to, channel }, code, link));
  return { ...flow, challenge };
}

function complete({ tx, ask, sessions }: Run, flow: Flow): Flow {
  const { kind, email, name, newPassword, language, invite } = flow;
  let { accountId } = flow;
  if (kind === "signup") {
    accountId = createAccount(tx, { email, name, password: newPassword }).id;
    if (invite) redeemInvite(tx, invite, accountId);
  } else if (!accountOf(tx, accountId)) {
    throw new IdentityError("flow_not_found"); // The account was removed meanwhile.
  } else if (kind === "recovery") {
    setPassword(tx, accountId, newPassword);
    endSessions(tx, accountId);
  }
  rememberLanguage(tx, accountId, language);
  const sessionId = sessions.start(tx, accountId, ask.client);
  noteDevice(tx, ask, accountId, sessionId);
  return {
    ...flow,
    status: "completed",
    step: null,
    challenge: null,
    error: null,
    newPassword: "",
    accountId,
    sessionId,
    expiresAtMs: tx.now + sessionOfferedMs,
  };
}
