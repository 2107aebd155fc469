/*
 * Turns a stored flow into the answer that a page gets: some plain fields, and beside them only
 * the parts that its present step calls for. `surroundings` are read once and decide both the step
 * and the next actions; the helpers below then look up accounts, factors, sessions and incidents
 * in the same transaction. The flow itself isn't changed here, and no code or challenge is made.
 * So a flow has to go through `progress` first, or the page would be asked for something that was
 * never sent.
 */
import { describeUserAgent } from "@/lib/user-agent";
import { accountOf } from "../accounts";
import { deletionView } from "../deletion";
import { errorText, type Language } from "../errors";
import { incidentOf, reasonText } from "../incidents";
import { maskEmail, maskPhone } from "../masks";
import { sessionsOf } from "../sessions";
import { factorsOf, offeredFactors, passkeysOf } from "./factors";
import { creationOptions, requestOptions } from "./passkeys";
import { addressOf, type Run, surroundings } from "./run";
import { actionsOf, type SecurityFlow, type Step, type SupportCase, stepOf } from "./steps";

const isoTime = (ms: number) => new Date(ms).toISOString();

const caseStatuses: Record<SupportCase["status"], Record<Language, string>> = {
  open: { ru: "ждёт ответа", en: "waiting for an answer" },
  answered: { ru: "есть ответ", en: "answered" },
  approved: { ru: "доступ подтверждён", en: "access confirmed" },
  rejected: { ru: "отклонено", en: "rejected" },
};

/** The whole state of a flow, as every answer gives it. */
export function flowView(run: Run, flow: SecurityFlow, token: string) {
  const around = surroundings(run, flow);
  // The stored status counts, not the time: a flow past its `expiresAtMs` stays pending here until
  // `progress` has marked it. Without a step the parts below drop out, since spreading `false` or
  // `undefined` adds nothing.
  const isPending = flow.status === "pending";
  const step = isPending ? stepOf(flow, around) : undefined;
  return {
    flow_token: token,
    version: flow.version,
    status: flow.status,
    step,
    next_actions: isPending ? actionsOf(flow, around) : [],
    outcome: flow.outcome,
    error_code: flow.error,
    error_message: flow.error && errorText(flow.error, flow.language),
    revoked_session_ids: flow.endedSessions,
    ...codeView(run, flow, step),
    ...(step === "verify_mfa" && factorView(run, flow)),
    ...(step === "restore_access" && flow.passkeyChallenge && { challenge: newPasskey(run, flow) }),
    ...(step === "review" && flow.scenario === "activity" && activityView(run, flow)),
    deletion: isPending ? deletionNotice(run, flow, around.isDeletionPending) : null,
    case: caseView(flow, step),
  };
}

function codeView({ tx }: Run, flow: SecurityFlow, step: Step | undefined) {
  const { code, attemptsLeft } = flow;
  // `progress` leaves the code in place when a flow expires, so the step is tested too; otherwise
  // an ended flow would still show an address and attempts.
  if (!step || !code) return {};
  const address = addressOf(code.to, flow, accountOf(tx, flow.accountId));
  return {
    contact_masked: code.to === "email" ? maskEmail(address) : maskPhone(address),
    attempts_left: attemptsLeft,
    resend_at: isoTime(code.resendAtMs),
  };
}

function factorView({ tx, ask }: Run, { accountId, passkeyChallenge }: SecurityFlow) {
  const account = accountOf(tx, accountId);
  const factors = factorsOf(tx, accountId);
  const passkeys = passkeysOf(factors);
  const expected = { challenge: passkeyChallenge, origin: ask.origin };
  // The challenge must be the stored one, because the signature is compared with it later.
  // Recovery codes aren't among the factors; they show up as an action only.
  return {
    factors: account ? offeredFactors(account, factors) : [],
    challenge: passkeys.length > 0 ? requestOptions(expected, passkeys) : null,
  };
}

function newPasskey({ tx, ask }: Run, { accountId, passkeyChallenge }: SecurityFlow) {
  const name = accountOf(tx, accountId)?.email ?? "";
  // An empty display name falls back to the address as well, hence `||`.
  const displayName = tx.tables.users.get(accountId)?.displayName || name;
  const expected = { challenge: passkeyChallenge, origin: ask.origin };
  const known = passkeysOf(factorsOf(tx, accountId));
  return creationOptions(expected, { id: accountId, name, displayName }, known);
}

/** What looked suspicious, and the sessions that could be somebody else's. */
function activityView(
  { tx }: Run,
  { accountId, incidentId, ownSessionId, language }: SecurityFlow,
) {
  const incident = incidentOf(tx, accountId, incidentId);
  // Whoever came by a mailed link while signed out has no session to leave out, and sees all of
  // them.
  const others = sessionsOf(tx, accountId).filter(({ id }) => id !== ownSessionId);
  return {
    incident: incident && {
      reasons: [reasonText(incident, language)],
      events: [
        {
          id: incident.id,
          at: isoTime(incident.createdAtMs),
          outcome: incident.reason === "failed_sign_ins" ? "blocked" : "performed",
          user_agent: incident.userAgent || null,
          ip: incident.ip || null,
        },
      ],
    },
    sessions: others.map(({ id, deviceName, userAgent, ip }) => ({
      id,
      name: `${deviceName || describeUserAgent(userAgent)} · ${ip}`,
    })),
    all_sessions: false,
  };
}

/** Recovering doesn't stop a deletion, so whoever gets in hears of one. */
function deletionNotice({ tx }: Run, flow: SecurityFlow, isDeletionPending: boolean) {
  const account = accountOf(tx, flow.accountId);
  // Before any proof, the page mustn't learn that the account is about to go.
  const isProven = flow.hasProvenContact || flow.isRestoring;
  const isSubject = flow.scenario === "activity" || flow.scenario === "support";
  if (!account || !isProven || !isSubject) return null;
  // Once this flow has cancelled the deletion nothing is pending any more, yet the page still has
  // to show that.
  if (!isDeletionPending && !flow.hasCancelledDeletion) return null;
  return { ...deletionView(account), request_id: String(account.deleteAtMs ?? "") };
}

function caseView({ case: asked, language, outcome }: SecurityFlow, step: Step | undefined) {
  // After a rejection there is no step left, so the outcome has to tell that the case is still to
  // be shown.
  if (!asked || (step !== "awaiting_support" && outcome !== "support_rejected")) return null;
  const { id, status, messages } = asked;
  return { id, status: caseStatuses[status][language], messages };
}
