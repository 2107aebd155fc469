/*
 * Builds the first state of a flow from the request that starts it, and stores nothing. Kind and
 * method are checked first, then either the password is proven or the account is looked up by its
 * address. The caller sets the expiry and hands the flow to `progress`, which picks the first
 * step.
 */
import { accountByEmail, accountByPhone, isEmail, normalEmail, normalPhone } from "../accounts";
import type { Ask } from "../ask";
import { IdentityError } from "../errors";
import { returnPage } from "../links";
import { isOffered, type Settings } from "../public-config";
import { acceptedConsents, proveCredentials } from "./actions";
import type { Flow } from "./steps";

const kinds = ["signin", "signup", "recovery"] as const;
const methods = ["password", "magic_link", "phone_otp"] as const;

/**
 * Finding the value in the list narrows its type without a cast; whatever isn't listed is refused.
 */
function choose<Name extends string>(names: readonly Name[], value: string): Name {
  const found = names.find((name) => name === value);
  if (!found) throw new IdentityError("invalid_request");
  return found;
}

/** A flow as its first request describes it. */
export async function newFlow(ask: Ask, settings: Settings): Promise<Flow> {
  const { body } = ask;
  const kind = choose(kinds, body.text("kind"));
  // Only signing in has a choice: everybody else shows that the address is theirs.
  const method =
    kind === "signin" ? choose(methods, body.text("method") || "password") : "magic_link";
  // Sign-up and recovery use the mail link even where it isn't offered for signing in.
  if (kind === "signin" && !isOffered(settings, method)) {
    throw new IdentityError("method_not_offered", { details: { field: "method" } });
  }
  const flow: Flow = {
    kind,
    method,
    status: "pending",
    step: null,
    language: ask.language,
    page: returnPage(body.text("redirect_to"), ask.origin),
    email: normalEmail(body.text("email")),
    phone: normalPhone(body.text("phone")),
    accountId: "",
    name: body.text("name"),
    invite: body.text("invite_token").trim(),
    hasAskedForAccess: false,
    hasProvenContact: false,
    hasPassedFactor: false,
    consents: acceptedConsents(body),
    newPassword: "",
    challenge: null,
    mailed: null,
    error: null,
    sessionId: "",
    expiresAtMs: 0,
  };
  // Without an address or a password `accountId` stays empty, which makes `nextStep` ask for
  // credentials.
  if (flow.method === "password") {
    const hasCredentials = (flow.email || flow.phone) && body.has("password");
    if (!hasCredentials) return flow;
    return { ...flow, ...(await proveCredentials(ask, settings, body)) };
  }
  return ask.look((tx) => {
    const isByPhone = flow.method === "phone_otp";
    if (!isByPhone && !isEmail(flow.email)) throw new IdentityError("invalid_email");
    const account = isByPhone ? accountByPhone(tx, flow.phone) : accountByEmail(tx, flow.email);
    if (kind === "signup" && account) throw new IdentityError("email_taken");
    // An unknown address is no error when signing in or recovering: the empty id makes `sendCode`
    // keep a challenge that no code answers.
    return { ...flow, accountId: account?.id ?? "" };
  });
}
