import { minuteMs } from "@/lib/durations";
import { hashWith, newCode, newSecret } from "../../core/secrets";
import type { Transaction } from "../../core/transaction";
import {
  accountByEmail,
  accountOf,
  createAccount,
  rememberLanguage,
  setPassword,
} from "../accounts";
import type { Ask } from "../ask";
import { isTrusted, noteDevice } from "../devices";
import { IdentityError } from "../errors";
import { isInviteValid, redeemInvite } from "../invites";
import { flowLink } from "../links";
import { codeMail } from "../mails";
import type { Settings } from "../public-config";
import { endSessions, type Sessions } from "../sessions";
import { type Challenge, makeChallenge } from "./challenge";
import { isAccessApproved, saveFlow } from "./flow-store";
import { type Flow, nextStep, type Step, type Surroundings } from "./steps";

/** A flow at work: within one transaction, for one request. */
export type Run = {
  tx: Transaction;
  ask: Ask;
  token: string;
  settings: Settings;
  sessions: Sessions;
};

const sessionOfferedMs = 10 * minuteMs;

/** Brings a flow to its next step: sends the code that it waits for, or completes it. */
export function progress(run: Run, begun: Flow): Flow {
  const flow = withAccount(run.tx, begun);
  if (flow.status !== "pending") return flow;
  if (run.tx.now >= flow.expiresAtMs) return { ...flow, status: "expired", step: null };
  const next = nextStep(flow, surroundings(run, flow));
  if (!next) return complete(run, flow);
  const { step, error = flow.error } = next;
  const moved = { ...flow, step, error };
  if (!isCodeStep(step)) return { ...moved, challenge: null };
  return flow.challenge?.step === step ? moved : sendCode(run, moved, step);
}

/** Who signed up with the code of a mail and then opens its link has an account to sign in to. */
function withAccount(tx: Transaction, flow: Flow): Flow {
  const isJustProven = flow.hasProvenContact && flow.step === "verify_email";
  const account =
    flow.kind === "signup" && isJustProven ? accountByEmail(tx, flow.email) : undefined;
  return account ? { ...flow, kind: "signin", method: "magic_link", accountId: account.id } : flow;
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

/** Where the code of a step goes. */
export const codeAddress = (tx: Transaction, flow: Flow, step: CodeStep): string =>
  ({
    verify_email: flow.email,
    verify_phone: flow.phone,
    mfa_required: accountOf(tx, flow.accountId)?.email ?? "",
  })[step];

export function sendCode(run: Run, flow: Flow, step: CodeStep): Flow {
  const { tx, ask, token } = run;
  const sent = { step, channel: step === "verify_phone" ? "sms" : "email" } as const;
  const code = newCode();
  const challenge = makeChallenge(token, code, sent, tx.now);
  if (flow.kind !== "signup" && !accountOf(tx, flow.accountId)) {
    // An address that nobody has looks the same, but waits for a code that doesn't exist.
    return { ...flow, challenge: { ...challenge, code: "" } };
  }
  const to = { to: codeAddress(tx, flow, step), channel: sent.channel };
  const link = step === "verify_email" ? linkToOwnFlow(run, flow, code, sent) : undefined;
  ask.send(codeMail(flow.language, to, code, link));
  return { ...flow, challenge };
}

/**
 * The link of a mail leads to a flow of its own: whoever opens it shows that the address is theirs, and
 * shows nothing for the page that asked for the mail, which may be somebody else's.
 */
function linkToOwnFlow(
  { tx }: Run,
  flow: Flow,
  code: string,
  sent: Pick<Challenge, "step" | "channel">,
): string {
  const [token, linkToken] = [newSecret(), newSecret()];
  const challenge = {
    ...makeChallenge(token, code, sent, tx.now),
    linkToken: hashWith(token, linkToken),
  };
  saveFlow(tx, token, { ...flow, challenge, mailed: challenge });
  return flowLink(flow.page, token, linkToken);
}

/**
 * Who opens a mail's link on a second device signs in there as well, with a session of their own and
 * whatever else that takes: two devices with the same tokens would throw each other out.
 */
export function openedAgain({ tx, sessions }: Pick<Run, "tx" | "sessions">, flow: Flow): Flow {
  const { status, mailed, sessionId, expiresAtMs } = flow;
  const isOpen = status === "completed" && mailed && tx.now < expiresAtMs;
  if (!isOpen || !sessions.isTaken(tx, sessionId)) return flow;
  return {
    ...flow,
    kind: "signin",
    method: "magic_link",
    status: "pending",
    step: "verify_email",
    hasProvenContact: false,
    hasPassedFactor: false,
    challenge: mailed,
  };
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
    // A link that was opened again has had its time already.
    expiresAtMs: flow.sessionId ? flow.expiresAtMs : tx.now + sessionOfferedMs,
  };
}
