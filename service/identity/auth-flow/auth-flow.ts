import { minuteMs } from "@/lib/durations";
import { newSecret } from "../../core/secrets";
import type { Transaction } from "../../core/transaction";
import type { Ask } from "../ask";
import { countAttempt, forgetAttempts } from "../attempts";
import { IdentityError } from "../errors";
import type { Settings } from "../public-config";
import type { Handlers } from "../routes";
import type { Sessions, TokenSet } from "../sessions";
import { act, readAction } from "./actions";
import { deleteFlow, loadFlow, saveFlow } from "./flow-store";
import { flowView } from "./flow-view";
import { newFlow } from "./new-flow";
import { codeAddress, isCodeStep, openedAgain, progress, type Run, sendCode } from "./progress";
import { actionsOf, type Flow } from "./steps";

const lifetimeMs = 30 * minuteMs;

type Parts = { settings: Settings; sessions: Sessions };

/**
 * Signing in, signing up and recovering, as a row of steps:
 *
 *   start ─► pending at a step ─its action─► pending at the next ─► completed, with a session
 *   pending ─too many wrong codes─► aborted · pending ─30 minutes─► expired
 *
 * Which step comes next follows from what the flow has gathered (`nextStep`), never from the order
 * of the requests: a page that lags behind can't skip one.
 */
export function authFlowHandlers(parts: Parts): Handlers {
  /** Works on a flow, stores what it became and answers its whole state. */
  const run = (ask: Ask, token: string, work: (run: Run) => Flow) =>
    ask.transact((tx) => {
      const flow = work({ ...parts, tx, ask, token });
      saveFlow(tx, token, flow);
      const offersSession = flow.status === "completed" && tx.now < flow.expiresAtMs;
      const session = offersSession ? parts.sessions.firstTokens(tx, flow.sessionId) : undefined;
      return { ...flowView(flow, token, session), account: accountOfLink(tx, flow, session) };
    });

  /**
   * Whom a link signs in, for a page on which somebody else is. Who only asked for a mail isn't told whose
   * address it is.
   */
  const accountOfLink = (tx: Transaction, flow: Flow, session?: TokenSet) => {
    const { accountId: id, name, mailed } = flow;
    if (!mailed && !session) return null;
    return { id, name: tx.tables.users.get(id)?.displayName ?? name };
  };

  const resume = ({ tx, ask, token }: Run): Flow => {
    const flow = openedAgain({ tx, ...parts }, loadFlow(tx, token));
    ask.language = flow.language;
    return { ...flow, error: null };
  };

  return {
    authFlow: {
      start: async (ask) => {
        const flow = await newFlow(ask, parts.settings);
        return run(ask, newSecret(), (begun) =>
          progress(begun, { ...flow, expiresAtMs: begun.tx.now + lifetimeMs }),
        );
      },
      current: () => {
        throw new IdentityError("flow_not_found");
      },
      byToken: (ask) =>
        run(ask, ask.param("flow_token"), (resumed) => progress(resumed, resume(resumed))),
      submit: async (ask) => {
        const token = ask.param("flow_token");
        ask.language = ask.look((tx) => loadFlow(tx, token)).language;
        const action = ask.body.text("action");
        const given = await readAction(ask, parts.settings, action);
        return run(ask, token, (resumed) => {
          // Once more before the action: it may have expired, or moved on meanwhile.
          const flow = progress(resumed, resume(resumed));
          if (!flow.step) return flow;
          if (!actionsOf[flow.step].includes(action)) return { ...flow, error: "step_changed" };
          if (!isCodeStep(flow.step)) return progress(resumed, act(flow, action, token, given));
          // By where the code went: a new flow has a new code, but no new luck.
          const subject = `code ${codeAddress(resumed.tx, flow, flow.step)}`;
          // Nobody guesses a link, and whoever guesses codes keeps nobody from opening their mail's.
          if (given.code) countAttempt(resumed.tx, subject);
          const acted = act(flow, action, token, given);
          if (!acted.error) forgetAttempts(resumed.tx, subject);
          return progress(resumed, acted);
        });
      },
      resend: (ask) =>
        run(ask, ask.param("flow_token"), (resumed) => {
          const flow = progress(resumed, resume(resumed));
          if (!isCodeStep(flow.step) || !flow.challenge) return { ...flow, error: "step_changed" };
          const waitMs = flow.challenge.resendAtMs - resumed.tx.now;
          if (waitMs > 0) {
            const retryAfterSeconds = Math.ceil(waitMs / 1000);
            throw new IdentityError("resend_too_early", { retryAfterSeconds });
          }
          return sendCode(resumed, flow, flow.step);
        }),
      abandon: (ask) => {
        ask.transact((tx) => deleteFlow(tx, ask.param("flow_token")));
        return undefined;
      },
    },
  };
}
