import { randomInt } from "node:crypto";
import type { Transaction } from "../../core/transaction";
import { isEmail } from "../accounts";
import type { Ask } from "../ask";
import type { Mail } from "../mailbox";
import { supportMail } from "../mails";
import { createFlow, linkToFlow, patienceMs, readFlow, saveFlow } from "./flow-store";
import type { SecurityFlow, SupportCase } from "./steps";

/** How support settles a case: the person may restore their access, or not. */
export type Verdict = "approved" | "rejected";

/** What somebody may write before support has answered. */
const MOST_UNANSWERED = 20;

export function addMessage(
  tx: Transaction,
  flow: SecurityFlow,
  author: "user" | "support",
  text: string,
): SecurityFlow {
  if (!flow.case || !text.trim()) return flow;
  const { messages } = flow.case;
  const latest = messages.slice(-MOST_UNANSWERED).filter((message) => message.author === "user");
  if (author === "user" && latest.length === MOST_UNANSWERED) {
    return { ...flow, error: "wait_for_support" };
  }
  const message = { author, message: text.trim(), at: new Date(tx.now).toISOString() };
  return { ...flow, case: { ...flow.case, messages: [...messages, message] } };
}

/** Hands somebody who can't prove who they are over to support. */
export function openCase(tx: Transaction, { body }: Ask, flow: SecurityFlow): SecurityFlow {
  const contact = body.text("contact").trim();
  if (!isEmail(contact)) return { ...flow, error: "invalid_email" };
  const opened: SupportCase = {
    id: String(randomInt(10_000_000, 100_000_000)),
    status: "open",
    contact,
    messages: [],
  };
  const expiresAtMs = tx.now + patienceMs.support;
  const waiting: SecurityFlow = { ...flow, scenario: "support", case: opened, expiresAtMs };
  return addMessage(tx, waiting, "user", body.text("message"));
}

/**
 * What support does with a case. The mail tells the person, and leads them back to the flow. An approval
 * is for whoever opens the mail: its link leads to a flow of its own, in which they restore their access.
 */
export function answerCase(tx: Transaction, caseId: string, text: string, verdict?: Verdict): Mail {
  const row = tx.database.one<{ id: string }>(
    `SELECT id FROM security_flows
      WHERE json_extract(body, '$.case.id') = ? AND NOT body ->> 'isRestoring'`,
    caseId,
  );
  const stored = row && readFlow(tx, row.id);
  const asked = stored?.flow.case;
  if (!asked) throw new Error(`There is no case ${caseId}.`);
  if (verdict === "approved" && !stored.flow.accountId) throw new Error("Nobody has this account.");
  const flow = addMessage(tx, stored.flow, "support", text);
  const answered: SecurityFlow = {
    ...flow,
    case: flow.case && { ...flow.case, status: verdict ?? "answered" },
    status: verdict === "rejected" ? "completed" : "pending",
    outcome: verdict === "rejected" ? "support_rejected" : null,
    version: flow.version + 1,
  };
  const saved = { id: stored.id, flow: answered };
  saveFlow(tx, saved);
  const mailed =
    verdict === "approved" ? createFlow(tx, { ...answered, isRestoring: true }) : saved;
  return supportMail(flow.language, asked.contact, text, linkToFlow(tx, mailed));
}
