/*
 * Holds what each action of a security flow does, in a table keyed by the action's name. An action
 * gets the run, with its transaction and request, and the current flow, and returns the next flow;
 * it changes the database directly but never alters the flow it was given. Wrong answers pass
 * through countMistake and right ones through forgetMistakes, while `complete` ends a flow.
 * Whether an action is on offer at this point isn't checked here, so that has to happen before the
 * call.
 */
import { hashWith, newSecret, sameText } from "../../core/secrets";
import type { Transaction } from "../../core/transaction";
import { accountByPhone, normalPhone, setPassword, setPhone } from "../accounts";
import { cancelDeletion } from "../deletion";
import { ownsDevice, trustDevice, untrustDevices } from "../devices";
import { resolveIncident } from "../incidents";
import { endSession, endSessions, type SessionRow, sessionsOf } from "../sessions";
import {
  addFactor,
  factorsOf,
  passkeysOf,
  spendAuthenticatorCode,
  spendRecoveryCode,
} from "./factors";
import { isSignedBy, readNewPasskey } from "./passkeys";
import { complete, countMistake, forgetMistakes, type Run, sendCode } from "./run";
import type { SecurityFlow, SentCode } from "./steps";
import { addMessage, openCase } from "./support";

/** Does one action of a flow, which is one that the flow offers. */
type Action = (run: Run, flow: SecurityFlow, newPassword: string) => SecurityFlow;

/**
 * The hash is keyed with the flow's id, so a code counts only in the flow it was made for. `to`
 * ties it to its destination as well: a code sent by email can't pass for the phone.
 */
function isSentCode({ ask, id }: Run, { code }: SecurityFlow, ...to: SentCode["to"][]): boolean {
  return (
    code !== null &&
    to.includes(code.to) &&
    sameText(hashWith(id, ask.body.text("code").trim()), code.hash)
  );
}

/**
 * `factor_id` is either one of the words passkey and phone or the id of a stored factor. An id
 * that isn't among this account's factors gives false and so counts as a mistake.
 */
function passedFactor(run: Run, flow: SecurityFlow): boolean {
  const { tx, ask } = run;
  const chosen = ask.body.text("factor_id");
  const factors = factorsOf(tx, flow.accountId);
  if (chosen === "passkey") {
    const expected = { challenge: flow.passkeyChallenge, origin: ask.origin };
    return isSignedBy(passkeysOf(factors), ask.body.record("credential"), expected);
  }
  if (chosen === "phone") return isSentCode(run, flow, "phone");
  const app = factors.find(({ id }) => id === chosen);
  return app !== undefined && spendAuthenticatorCode(tx, app, ask.body.text("code").trim());
}

const passFactor = (flow: SecurityFlow, isPassed: boolean): SecurityFlow =>
  isPassed
    ? { ...flow, ...forgetMistakes, hasPassedFactor: true }
    : // Whoever signs once more signs something new.
      { ...countMistake(flow), passkeyChallenge: "" };

/** Ends what the person wants to be ended: everything, a chosen session, or the one of the event. */
function endSuspicious({ tx, ask }: Run, flow: SecurityFlow): SessionRow[] {
  // Ending everything also takes the trust from the account's devices; ending one session leaves
  // it.
  if (ask.body.flag("all_sessions")) {
    untrustDevices(tx, flow.accountId);
    return endSessions(tx, flow.accountId);
  }
  // An empty `session_id` means the session that the flow is about. The search covers only this
  // account's sessions, so a foreign id ends nothing and gives an empty list.
  const wanted = ask.body.text("session_id") || flow.sessionId;
  const found = sessionsOf(tx, flow.accountId).filter(({ id }) => id === wanted);
  for (const session of found) endSession(tx, session);
  return found;
}

/**
 * A flow that no incident started has no incidentId, and then there is nothing to close.
 */
function closeIncident(tx: Transaction, { incidentId }: SecurityFlow): void {
  if (incidentId) resolveIncident(tx, incidentId);
}

export const actions: Record<string, Action> = {
  verify_code: (run, flow) =>
    isSentCode(run, flow, "email")
      ? { ...flow, ...forgetMistakes, hasProvenContact: true }
      : countMistake(flow),
  // Asking again before resendAtMs leaves the flow as it is, so the code on its way stays good.
  // With resendAtMs at 60000, a request at 59999 sends nothing and one at 60000 sends a new code.
  select_factor: (run, flow) => {
    const isPhone = run.ask.body.text("factor_id") === "phone";
    const isOnItsWay = flow.code !== null && flow.code.resendAtMs > run.tx.now;
    return isPhone && !isOnItsWay ? sendCode(run, flow, "phone") : flow;
  },
  verify_mfa: (run, flow) => passFactor(flow, passedFactor(run, flow)),
  verify_recovery_code: ({ tx, ask }, flow) =>
    passFactor(flow, spendRecoveryCode(tx, flow.accountId, ask.body.text("code").trim())),

  trust_device({ tx }, flow) {
    // Its sessions may have been ended meanwhile.
    if (!ownsDevice(tx, flow.accountId, flow.deviceId)) return { ...flow, error: "not_found" };
    trustDevice(tx, flow.accountId, flow.deviceId);
    return complete(flow, "device_trusted");
  },
  // Only records the permission as the flow's result; nothing is deleted here.
  authorize_deletion: (_, flow) => complete(flow, "deletion_authorized"),
  confirm_activity({ tx }, flow) {
    closeIncident(tx, flow);
    return complete(flow, "activity_confirmed");
  },
  report_activity(run, flow) {
    const ended = endSuspicious(run, flow).map(({ id }) => id);
    // The ids are appended, so a second report keeps those that the first one ended.
    return { ...flow, isRestoring: true, endedSessions: [...flow.endedSessions, ...ended] };
  },

  set_password({ tx, id }, flow, newPassword) {
    setPassword(tx, flow.accountId, newPassword, id);
    return { ...flow, restored: [...flow.restored, "password"] };
  },
  // A new challenge replaces the former one, so only the latest begin can be finished.
  begin_passkey: (_, flow) => ({ ...flow, passkeyChallenge: newSecret() }),
  finish_passkey({ tx, ask }, flow) {
    const passkey = readNewPasskey(ask.body.record("credential"), {
      challenge: flow.passkeyChallenge,
      origin: ask.origin,
    });
    // The challenge is dropped on failure as on success: another try has to start with
    // begin_passkey.
    if (!passkey) return { ...flow, passkeyChallenge: "", error: "invalid_passkey" };
    addFactor(tx, flow.accountId, "passkey", JSON.stringify(passkey));
    return { ...flow, passkeyChallenge: "", restored: [...flow.restored, "passkey"] };
  },
  set_phone(run, flow) {
    const newPhone = normalPhone(run.ask.body.text("contact"));
    // A plus and 7 to 15 digits, with nothing around them: +1234567 passes, +123456 doesn't.
    if (!/^\+\d{7,15}$/.test(newPhone)) return { ...flow, error: "invalid_phone" };
    if (accountByPhone(run.tx, newPhone)) return { ...flow, error: "phone_taken" };
    // The number waits in the flow and reaches the account only once verify_phone has seen its
    // code.
    return sendCode(run, { ...flow, ...forgetMistakes, newPhone }, "new_phone");
  },
  verify_phone(run, flow) {
    const { newPhone, attemptsLeft } = flow;
    if (!isSentCode(run, flow, "new_phone")) {
      // attemptsLeft is the count from before this mistake. At 2 the mistake is just counted; at 1
      // the number is dropped as well, and the person starts again with set_phone.
      const refused = countMistake(flow);
      // The next try needs another code.
      return attemptsLeft > 1 ? refused : { ...refused, ...forgetMistakes, newPhone: "" };
    }
    // Checked a second time, since another account may have taken the number while the code was on
    // its way.
    if (accountByPhone(run.tx, newPhone)) return { ...flow, error: "phone_taken" };
    setPhone(run.tx, flow.accountId, newPhone);
    return { ...flow, ...forgetMistakes, newPhone: "", restored: [...flow.restored, "phone"] };
  },
  complete_recovery({ tx }, flow) {
    closeIncident(tx, flow);
    return complete(flow);
  },
  cancel_deletion({ tx }, flow) {
    cancelDeletion(tx, flow.accountId);
    // The flow isn't completed by this: it goes on with the flag set.
    return { ...flow, hasCancelledDeletion: true };
  },

  request_support: ({ tx, ask }, flow) => openCase(tx, ask, flow),
  support_message: ({ tx, ask }, flow) => addMessage(tx, flow, "user", ask.body.text("message")),
  // A case goes on without the page: support answers by mail.
  abandon: (_, flow) => ({ ...flow, status: "aborted" }),
};
