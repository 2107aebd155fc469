/*
 * Turns the ways of signing in, and the account actions around them, into calls to the service,
 * and puts the session that comes of them in place. Operations that may start a session go through
 * `#signIn` to `#signedIn`, which reads the answer's `result_type` and either stores a session
 * with the inherited `setSession` or hands back the steps still open. Those that only fetch
 * something or only need to succeed go through `#ask` and `#tell`, which store no session. The
 * OAuth starts send no request: they build an address and move the browser there. Signing in by
 * code takes two calls, and the `challengeId` from the first goes into the second.
 */
import { isRecord } from "@/lib/is-record";
import { type ApiOperation, iamApi } from "../api-paths";
import {
  IamAuthError,
  type IamOutcome,
  type IamResult,
  iamErrorFromResponse,
  toIamError,
} from "../iam-error";
import { type IamAnswer, type OperationInput, operationResult, operationUrl } from "../operation";
import {
  hasPasskeys,
  type PasskeyOptionsJson,
  type PasskeyRecord,
  signWithPasskey,
  snakeCasePasskey,
} from "./passkeys";
import { SessionKeeper } from "./session-keeper";
import {
  type IamUser,
  type SessionRecord,
  sessionFromAnswer,
  userFromAnswer,
} from "./session-record";

export type AuthData = {
  /** Null unless the operation signed the user in. */
  session: SessionRecord | null;
  user: IamUser | null;
  /**
   * The steps are handed on as the service sent them, with nothing checked here.
   */
  nextStep?: unknown;
  factors?: unknown;
  flowToken?: string;
  documents?: unknown;
};
/**
 * `data` is there even beside an error, with session and user null, so look at `error` first.
 */
export type AuthResult = { data: AuthData; error: IamAuthError | null };

type Contact = { email?: string; phone?: string };
type Challenge = Promise<IamResult<{ challengeId: string }>>;
type CodeProof = { challengeId: string; code: string };
type LinkOrCode = { token: string } | CodeProof;

const failed = (error: IamAuthError): AuthResult => ({
  data: { session: null, user: null },
  error,
});

/**
 * Reads an answer that was accepted but brought no session. A body that isn't a record leaves the
 * steps undefined instead of failing. The null session describes the answer only: after `stepUp`
 * the keeper may still hold one.
 */
function openSteps(body: unknown): AuthData {
  const answer = isRecord(body) ? body : {};
  return {
    session: null,
    user: null,
    nextStep: answer.next_step,
    factors: answer.factors,
    flowToken: answer.flow_token as string | undefined,
    documents: answer.documents,
  };
}

const resultType = (answer: IamAnswer) =>
  isRecord(answer.body) ? answer.body.result_type : undefined;

/**
 * The session together with every way to start one. Refusals are results; only a service out of reach
 * makes an operation throw, except signing out.
 */
export class IamAuthClient extends SessionKeeper {
  /** The user is leaving: whatever the service refuses from now on is no news to them. */
  isSigningOut = false;

  signInWithPassword(input: Contact & { password: string }): Promise<AuthResult> {
    return this.#signIn(iamApi.auth.signInWithPassword, input);
  }

  signInAnonymously(): Promise<AuthResult> {
    return this.#signIn(iamApi.auth.signInAnonymously, {});
  }

  signUp(
    input: Contact & {
      password?: string;
      name?: string;
      locale?: string;
      metadata?: Record<string, unknown>;
      consents?: readonly unknown[];
    },
  ): Promise<AuthResult> {
    // The operation gets a list even when the caller names no consents.
    return this.#signIn(iamApi.auth.signUp, { ...input, consents: input.consents ?? [] });
  }

  signInWithOtp(input: {
    identifier: string;
    channel?: string;
    purpose?: string;
    locale?: string;
  }): Challenge {
    // Spread after the input, the defaults also replace a `channel` or `purpose` passed as
    // `undefined`.
    const { channel = "email", purpose = "signin" } = input;
    return this.#ask(iamApi.auth.signInWithOtp, { ...input, channel, purpose });
  }

  verifyOtp(input: CodeProof): Promise<AuthResult> {
    return this.#signIn(iamApi.auth.verifyOtp, input);
  }

  signInWithMagicLink(input: {
    email: string;
    redirectTo?: string;
    purpose?: string;
    locale?: string;
  }): Promise<IamOutcome> {
    const { purpose = "signin" } = input;
    return this.#tell(iamApi.auth.signInWithMagicLink, { ...input, purpose });
  }

  verifyMagicLink(token: string): Promise<AuthResult> {
    return this.#signIn(iamApi.auth.verifyMagicLink, { token });
  }

  sendEmailVerification(input: { email: string; redirectTo?: string; locale?: string }): Challenge {
    return this.#ask(iamApi.auth.sendEmailVerification, input);
  }

  verifyEmail(input: LinkOrCode): Promise<AuthResult> {
    return this.#signIn(iamApi.auth.verifyEmail, input);
  }

  sendPhoneVerification(input: { phone: string; channel?: string; locale?: string }): Challenge {
    const { channel = "sms" } = input;
    return this.#ask(iamApi.auth.sendPhoneVerification, { ...input, channel });
  }

  /**
   * Has two kinds of success: `authenticated` starts a session as a sign-in does, while
   * `user_updated` changes only the user of the session in place.
   */
  async verifyPhone(input: CodeProof): Promise<AuthResult> {
    const answer = await this.#request(iamApi.auth.verifyPhone, input);
    const user = userFromAnswer(answer.body);
    if (!answer.ok || resultType(answer) === "authenticated") return this.#signedIn(answer);
    // Unlike in `#signedIn`, an unknown result type is an error here, not an open step.
    if (resultType(answer) !== "user_updated" || !user) {
      const message = "unsupported phone verification response";
      return failed(new IamAuthError(message, "invalid_response", answer.status));
    }
    // Read after the answer has come, so tokens refreshed in the meantime are kept. Without a
    // session nothing is stored, and the user is merely returned.
    const session = this.session && { ...this.session, user };
    if (session) await this.setSession(session, "USER_UPDATED");
    return { data: { session, user }, error: null };
  }

  /** Leaves for the provider's page unless told not to. */
  signInWithOAuth(input: {
    provider: string;
    redirectTo?: string;
    state?: string;
    codeChallenge?: string;
    prompt?: string;
    loginHint?: string;
    skipBrowserRedirect?: boolean;
  }): string {
    return this.#leaveFor(iamApi.auth.startOAuth, { ...input, clientId: this.options.clientId });
  }

  linkOAuth(input: {
    provider: string;
    redirectTo?: string;
    state?: string;
    skipBrowserRedirect?: boolean;
  }): string {
    return this.#leaveFor(iamApi.auth.startOAuthLink, input);
  }

  listOAuthProviders(): Promise<IamResult<unknown>> {
    return this.#ask(iamApi.auth.listOAuthProviders);
  }

  unlinkOAuth(input: { provider: string; identityId: string }): Promise<IamOutcome> {
    return this.#tell(iamApi.auth.unlinkOAuth, input);
  }

  redeemImpersonation(token: string): Promise<AuthResult> {
    return this.#signIn(iamApi.auth.redeemImpersonation, { token });
  }

  verifyCaptcha(input: {
    provider: string;
    token: string;
    action?: string;
  }): Promise<IamResult<unknown>> {
    return this.#ask(iamApi.auth.verifyCaptcha, input);
  }

  exchangeCodeForSession(input: { code: string; codeVerifier: string }): Promise<AuthResult> {
    return this.#signIn(iamApi.auth.exchangeCode, { ...input, grantType: "auth_code" });
  }

  /**
   * Under PKCE, `codeVerifier` must be the text whose challenge went out at the start, so the
   * caller has to keep it across the redirect.
   */
  exchangeOAuthCodeForSession(input: { code: string; codeVerifier: string }): Promise<AuthResult> {
    return this.#signIn(iamApi.auth.exchangeOAuthCode, input);
  }

  resetPasswordForEmail(input: {
    email: string;
    redirectTo?: string;
    locale?: string;
    captchaToken?: string;
  }): Promise<IamOutcome> {
    return this.#tell(iamApi.auth.resetPasswordForEmail, input);
  }

  /**
   * An answer with a session also signs the user in; otherwise the result has no error and a null
   * session.
   */
  resetPassword(input: LinkOrCode & { newPassword: string }): Promise<AuthResult> {
    return this.#signIn(iamApi.auth.resetPassword, input);
  }

  updatePassword(input: {
    currentPassword: string;
    newPassword: string;
    revokeOtherSessions?: boolean;
  }): Promise<IamOutcome> {
    return this.#tell(iamApi.auth.updatePassword, input);
  }

  async stepUp(input: {
    purpose?: string;
    requiredAal?: string;
    maxAgeSeconds?: number;
  }): Promise<AuthResult> {
    const answer = await this.#request(iamApi.auth.stepUp, input);
    // Only refusals go to `#signedIn` here, so a step-up never replaces the session.
    if (!answer.ok) return this.#signedIn(answer);
    if (resultType(answer) === "next_step") return { data: openSteps(answer.body), error: null };
    // Any other result type counts as done, and the caller gets the session already in place, or
    // nulls.
    return { data: { session: this.session, user: this.session?.user ?? null }, error: null };
  }

  challengeMfa(input: { flowToken: string; factorId: string; type: string }): Challenge {
    return this.#ask(iamApi.auth.challengeMfa, input);
  }

  verifyMfa(input: {
    flowToken?: string;
    challengeId?: string;
    factorId?: string;
    code?: string;
    credential?: unknown;
    recoveryCode?: string;
  }): Promise<AuthResult> {
    return this.#signIn(iamApi.auth.verifyMfa, input);
  }

  /** A failure of the platform's own dialog reaches the caller as it is. */
  async signInWithWebAuthn(input: { email?: string; username?: string } = {}): Promise<AuthResult> {
    // Checked first, so that no challenge is requested that this platform couldn't sign.
    if (!hasPasskeys())
      return failed(new IamAuthError("WebAuthn unavailable", "webauthn_unavailable"));
    const { data, error } = await this.#ask<{
      challenge_id?: string;
      publicKey?: PasskeyOptionsJson;
    }>(iamApi.auth.passkeyOptions, input);
    if (error) return failed(error);
    const passkey: PasskeyRecord | null = await signWithPasskey(data?.publicKey ?? {});
    if (!passkey) return failed(new IamAuthError("WebAuthn cancelled", "webauthn_cancelled"));
    // The id tells the service which challenge was signed.
    return this.#signIn(iamApi.auth.verifyPasskey, {
      challengeId: data?.challenge_id ?? "",
      credential: snakeCasePasskey(passkey),
    });
  }

  /**
   * An `authenticated` answer replaces the whole session, and listeners hear `SIGNED_IN` again.
   */
  switchGroup(groupId: string): Promise<AuthResult> {
    return this.#signIn(iamApi.auth.switchGroup, { groupId });
  }

  async requestAccess(input: {
    email: string;
    reason?: string;
    locale?: string;
    captchaToken?: string;
  }): Promise<IamResult<{ request: unknown }>> {
    return this.#ask(iamApi.auth.requestAccess, input);
  }

  /** Ends the session here in every case; the error says that the service doesn't know of it. */
  async signOut(): Promise<IamOutcome> {
    // Until loading completes `session` is null: the service wouldn't be told, and the load could
    // put the stored session back afterwards.
    await this.ready;
    let outcome: IamOutcome = { error: null };
    // Lowered only after `setSession`, so listeners that hear `SIGNED_OUT` still find it true.
    this.isSigningOut = true;
    if (this.session) {
      try {
        outcome = await this.#tell(iamApi.auth.signOut, {});
      } catch (error) {
        // Caught so that the session here ends even when the service is out of reach.
        outcome = { error: toIamError(error, "network_error", "Network request failed") };
      }
    }
    await this.setSession(null, "SIGNED_OUT");
    this.isSigningOut = false;
    return outcome;
  }

  /** Ends the user's sessions at the service; the one held here ends with its next refresh. */
  signOutAll(
    input: { exceptCurrent?: boolean } = {},
  ): Promise<IamResult<{ revokedCount: number }>> {
    return this.#ask(iamApi.auth.signOutAll, input);
  }

  /**
   * The headers are built for each call because the device token and the security proof can change
   * in between.
   */
  #request(operation: ApiOperation, input?: OperationInput): Promise<IamAnswer> {
    return this.client.ask(operation, input, this.headers());
  }

  /**
   * `Data` is the caller's claim about the answer: types don't exist at run time, so nothing
   * compares the two.
   */
  async #ask<Data>(operation: ApiOperation, input?: OperationInput): Promise<IamResult<Data>> {
    return operationResult(operation, await this.#request(operation, input));
  }

  async #tell(operation: ApiOperation, input?: OperationInput): Promise<IamOutcome> {
    const { error } = await this.#ask(operation, input);
    return { error };
  }

  async #signIn(operation: ApiOperation, input: OperationInput): Promise<AuthResult> {
    return this.#signedIn(await this.#request(operation, input));
  }

  /**
   * Decides what an answer means, in this order: refused, not yet complete, unusable, signed in.
   * Only the last touches the session in place.
   */
  async #signedIn(answer: IamAnswer): Promise<AuthResult> {
    const { ok, status, body } = answer;
    if (!ok) return failed(iamErrorFromResponse("account", status, body));
    // For example, `{ result_type: "next_step", flow_token: "t1" }` gives a null session,
    // `flowToken` "t1" and no error. A missing `result_type` ends here too.
    if (resultType(answer) !== "authenticated") return { data: openSteps(body), error: null };
    const session = sessionFromAnswer(body);
    if (!session) return failed(new IamAuthError("session missing", "invalid_response", status));
    // Listeners are called before the caller gets its result, and the wait lets the session be
    // stored before the caller goes on, perhaps to another page.
    await this.setSession(session, "SIGNED_IN");
    // A next step can also come along with a session.
    const nextStep = isRecord(body) ? body.next_step : undefined;
    return { data: { session, user: session.user, nextStep }, error: null };
  }

  #leaveFor(
    operation: ApiOperation,
    input: { redirectTo?: string; skipBrowserRedirect?: boolean; clientId?: string },
  ): string {
    // Falls back to the whole address of the current page, query and fragment included. An empty
    // `redirectTo` isn't replaced and fails the check below.
    const redirectTo = input.redirectTo ?? globalThis.location?.href;
    if (!redirectTo) {
      const message = "redirectTo is required outside a browser";
      // Thrown because the callers return a plain string, which has no room for an error.
      throw new IamAuthError(message, "redirect_to_required");
    }
    const url = operationUrl(this.client.baseUrl, operation, { ...input, redirectTo });
    // `assign` only starts the navigation, so the address is still returned; outside a browser
    // nothing happens here.
    if (!input.skipBrowserRedirect) globalThis.location?.assign(url);
    return url;
  }
}
