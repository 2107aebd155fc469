import type { Transaction } from "../../core/transaction";
import { findAccount } from "../accounts";
import type { Ask } from "../ask";
import { countAttempt, forgetAttempts } from "../attempts";
import { ownsDevice } from "../devices";
import { IdentityError } from "../errors";
import { incidentOf } from "../incidents";
import { returnPage } from "../links";
import { readNewPassword } from "../passwords";
import type { Settings } from "../public-config";
import type { Handlers } from "../routes";
import { sessionsOf } from "../sessions";
import { actions } from "./actions";
import { createFlow, findFlow, giveToken, openLink, saveFlow } from "./flow-store";
import { flowView } from "./flow-view";
import { progress, type Run, sendCode, surroundings } from "./run";
import { actionsOf, type SecurityFlow } from "./steps";
import { openCase } from "./support";

/**
 * Proving who one is, and what that is good for:
 *
 *   verify_identity ─► verify_mfa ─► review ─► completed
 *   review ─it wasn't me─► restore_access ─► completed
 *   verify … ─too many wrong answers─► support_required ─► awaiting_support ─► restore_access
 *
 * The step follows from what the flow has gathered (`stepOf`), and each answer names the actions that
 * are open now: others do nothing.
 */
export const securityFlowHandlers = (settings: Settings): Handlers => ({
  securityFlow: {
    start: (ask) =>
      ask.transact((tx) => goOn({ tx, ask, settings }, giveToken(tx, startFlow(tx, ask)))),
    recover: (ask) =>
      ask.transact((tx) => goOn({ tx, ask, settings }, giveToken(tx, startRecovery(tx, ask)))),
    exchange: (ask) =>
      ask.transact((tx) => {
        const [link, key] = [ask.body.text("continuation_token"), ask.body.text("exchange_key")];
        return goOn({ tx, ask, settings }, openLink(tx, link, key));
      }),
    current: (ask) => ask.transact((tx) => goOn({ tx, ask, settings }, ask.securityToken)),
    submit: async (ask) => {
      const token = ask.securityToken;
      ask.language = ask.look((tx) => flowOf(tx, token)).flow.language;
      const action = ask.body.text("action");
      const password =
        action === "set_password" ? await readNewPassword(ask, ask.body, "new_password") : "";
      return ask.transact((tx) =>
        goOn({ tx, ask, settings }, token, (run, flow) => {
          const isOpen = actionsOf(flow, surroundings(run, flow)).includes(action);
          const isCurrent = ask.body.number("version") === flow.version;
          if (!isOpen || !isCurrent) return { ...flow, error: "step_changed" };
          if (!action.startsWith("verify_")) return actions[action]?.(run, flow, password) ?? flow;
          // By the account: a new flow has new attempts, but no new luck.
          const subject = `check ${flow.accountId}`;
          countAttempt(tx, subject);
          const acted = actions[action]?.(run, flow, password) ?? flow;
          if (!acted.error) forgetAttempts(tx, subject);
          return acted;
        }),
      );
    },
    resend: (ask) =>
      ask.transact((tx) =>
        goOn({ tx, ask, settings }, ask.securityToken, (run, flow) => {
          if (!flow.code) return { ...flow, error: "step_changed" };
          const waitMs = flow.code.resendAtMs - tx.now;
          if (waitMs > 0) {
            const retryAfterSeconds = Math.ceil(waitMs / 1000);
            throw new IdentityError("resend_too_early", { retryAfterSeconds });
          }
          return sendCode(run, flow, flow.code.to);
        }),
      ),
  },
});

function flowOf(tx: Transaction, token: string) {
  const stored = findFlow(tx, token);
  if (!stored) throw new IdentityError("flow_not_found");
  return stored;
}

/** Works on a flow, stores what it became and answers its whole state. */
function goOn(
  request: Omit<Run, "id">,
  token: string,
  work: (run: Run, flow: SecurityFlow) => SecurityFlow = (_, flow) => flow,
) {
  const { tx, ask } = request;
  const { id, flow: stored } = flowOf(tx, token);
  ask.language = stored.language;
  const run: Run = { ...request, id };
  // Also before the work: the flow may have expired.
  const before = progress(run, stored);
  const { error, ...after } =
    before.status === "pending" ? progress(run, work(run, before)) : before;
  const flow: SecurityFlow = { ...after, error: null };
  if (JSON.stringify(flow) !== JSON.stringify(stored)) {
    flow.version++;
    saveFlow(tx, { id, flow });
  }
  return flowView(run, { ...flow, error }, token);
}

/** A flow for something of the signed-in user. */
function startFlow(tx: Transaction, ask: Ask): string {
  const { me, body, language } = ask;
  const [incidentId, deviceId] = [body.text("incident_id"), body.text("device_id")];
  const incident = incidentOf(tx, me, incidentId);
  const sessionId = body.text("session_id") || incident?.session || "";
  const isMine =
    (incidentId && incident) ||
    (deviceId && ownsDevice(tx, me, deviceId)) ||
    sessionsOf(tx, me).some(({ id }) => id === sessionId);
  if (!isMine) throw new IdentityError("not_found");
  return createFlow(tx, {
    scenario: deviceId ? "device" : "activity",
    accountId: me,
    language,
    page: returnPage("", ask.origin),
    incidentId,
    deviceId,
    sessionId,
    ownSessionId: ask.sessionId,
  }).id;
}

/** A flow for somebody who can neither sign in nor prove themselves. It tells nobody who exists. */
function startRecovery(tx: Transaction, ask: Ask): string {
  const account = findAccount(tx, ask.body.text("identifier"));
  const { id, flow } = createFlow(tx, {
    scenario: "support",
    accountId: account?.id ?? "",
    language: ask.language,
    page: returnPage("", ask.origin),
  });
  const opened = openCase(tx, ask, flow);
  if (opened.error) throw new IdentityError(opened.error);
  saveFlow(tx, { id, flow: opened });
  return id;
}
