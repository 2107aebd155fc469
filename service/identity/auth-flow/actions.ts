import { findAccount } from "../accounts";
import type { Ask, Fields } from "../ask";
import { checkPassword } from "../check-password";
import { isTrusted } from "../devices";
import { consentDocuments } from "../documents";
import { IdentityError } from "../errors";
import { readNewPassword } from "../passwords";
import type { Settings } from "../public-config";
import { demandProof, spendProof } from "../security-flow/proofs";
import { answersChallenge } from "./challenge";
import { consentKey, type Flow } from "./steps";

/** What an action brings along, after the slow work with passwords. */
export type Given = Partial<Flow> & { code: string; token: string };

/** Reads an action's payload. A wrong or weak password ends here and leaves the flow as it is. */
export async function readAction(ask: Ask, settings: Settings, action: string): Promise<Given> {
  const payload = ask.body.record("payload");
  const given = { code: payload.text("code"), token: payload.text("token") };
  switch (action) {
    case "submit":
      return { ...given, ...(await proveCredentials(ask, settings, payload)) };
    case "set_password":
      return { ...given, newPassword: await readNewPassword(ask, payload, "password") };
    case "accept_consents":
      return { ...given, consents: acceptedConsents(payload) };
    default:
      return given;
  }
}

/** What the flow has gathered once the action is done. */
export function act(flow: Flow, action: string, secret: string, given: Given): Flow {
  const { code, token, ...gathered } = given;
  switch (action) {
    case "verify_email":
    case "verify_phone":
      return checkCode(flow, secret, given, { hasProvenContact: true });
    case "mfa":
      return checkCode(flow, secret, given, { hasPassedFactor: true });
    case "request_access":
      return { ...flow, hasAskedForAccess: true };
    case "accept_consents":
      return { ...flow, consents: [...new Set([...flow.consents, ...(given.consents ?? [])])] };
    default:
      return { ...flow, ...gathered };
  }
}

function checkCode(flow: Flow, secret: string, given: Given, gathered: Partial<Flow>): Flow {
  const { challenge } = flow;
  if (!challenge) return flow;
  if (answersChallenge(challenge, secret, given)) return { ...flow, ...gathered, challenge: null };
  const attemptsLeft = challenge.attemptsLeft - 1;
  const refused: Flow = {
    ...flow,
    challenge: { ...challenge, attemptsLeft },
    error: "invalid_code",
  };
  return attemptsLeft > 0 ? refused : { ...refused, status: "aborted", step: null };
}

/** The documents that a request accepts, of those that there are: a flow keeps them. */
export function acceptedConsents(fields: Fields): string[] {
  const named = fields
    .list("consents")
    .map((item) => consentKey({ key: item.text("key"), version: item.text("version") }));
  return [...new Set(consentDocuments.map(consentKey))].filter((key) => named.includes(key));
}

/** Whose password this is. A protected service also wants to know that it's really that person. */
export async function proveCredentials(
  ask: Ask,
  { protection }: Settings,
  fields: Fields,
): Promise<Pick<Flow, "accountId" | "email">> {
  const typed = fields.text("email") || fields.text("phone");
  const account = ask.look((tx) => findAccount(tx, typed));
  if (!(await checkPassword(ask, account, fields.text("password"), typed)) || !account) {
    throw new IdentityError("invalid_credentials");
  }
  if (protection) {
    const demanded = ask.transact((tx) =>
      isTrusted(tx, account.id, ask.deviceToken) ||
      spendProof(tx, ask.securityProof, account.id, "sign_in")
        ? undefined
        : demandProof(tx, ask, account.id, "sign_in"),
    );
    if (demanded) throw demanded;
  }
  return { accountId: account.id, email: account.email };
}
