/**
 * The identity service's API as data, one row per operation. The client builds its requests from
 * these rows and the local service routes by them, so this file imports nothing of the page.
 */

/** Which fallback an error answer without a code gets, and whether its details are kept. */
export type ErrorFamily = "account" | "invites" | "factors" | "security" | "flow";

/**
 * One operation in full, as `group` puts it together. The names in `body`, `orNull` and `query`
 * are those the service knows, while the keys of `gives` are those the callers see.
 * `signInWithPassword` called with only an email and a password thus sends both and `phone: null`,
 * since `phone` stands in `orNull`. For `signOutAll` an answer of `{ revoked_count: 3 }` becomes
 * `{ revokedCount: 3 }`, and an empty answer becomes `{ revokedCount: 0 }`. An operation without
 * `gives` hands on the whole answer.
 */
export type ApiOperation = {
  /**
   * Needed beside the path to tell operations apart: `/v1/account/deletion` reads the state with
   * GET and asks for the deletion with POST. Even both together need not be unique, as
   * `auth.currentUser` and `account.getProfile` are the same GET of `/v1/users/me` with different
   * results for the caller.
   */
  method: "GET" | "POST" | "PATCH" | "DELETE";
  /** Below the service's base address; parameters stand in braces. */
  path: string;
  /**
   * Set for a whole group and not by its rows. Groups share families, so a group's name doesn't
   * tell its family: `mfa`, `webauthn`, `tokens` and `oidc` all use "factors", and `auth` uses
   * "account".
   */
  errors: ErrorFamily;
  /** Acts for the signed-in user, whose access token it carries. */
  bearer?: boolean;
  /** Members of the JSON body, left out when the caller has none. "as given" passes all on. */
  body?: readonly string[] | "as given";
  /** Further members of the body, null when the caller has none. */
  orNull?: readonly string[];
  /**
   * Names of the parameters behind the question mark; those in the path's braces are not repeated
   * here. It isn't bound to GET: `changeEmailCancel` is a POST that carries its `token` this way.
   */
  query?: readonly string[] | "as given";
  /**
   * What callers get instead of the whole answer: their name for a member, the answer's name, and
   * what stands for a missing one.
   */
  gives?: Readonly<Record<string, string | readonly [member: string, otherwise: unknown]>>;
  /** The error message when a member of `gives` without a substitute is missing. */
  missing?: string;
};

/**
 * The columns that a row may add to its method and path. All of them are optional, so an empty
 * object is a valid `Row`, and shared pieces such as `challenge` can be spread into others.
 */
type Row = Omit<ApiOperation, "method" | "path" | "errors">;
/**
 * A row before `group` has given it its error family. As `errors` is required in `ApiOperation`, a
 * row that bypasses `group` fails the type check.
 */
type GroupRow = Omit<ApiOperation, "errors">;

/**
 * Takes the method first, so that the four helpers below need only a path and the further columns.
 * `get("/v1/invites", { gives })` yields `{ method: "GET", path: "/v1/invites", gives }`. The
 * columns are spread last, but `Row` has neither `method` nor `path`, so they don't replace these
 * two.
 */
const row =
  (method: ApiOperation["method"]) =>
  (path: string, rest: Row = {}): GroupRow => ({ method, path, ...rest });
/**
 * `Row` would accept a `body` here too, but no GET below has one: `fetch` throws when a GET
 * carries a body.
 */
const get = row("GET");
const post = row("POST");
const patch = row("PATCH");
/**
 * Named `del` because `delete` is a reserved word. The rows made with it state nothing but a path,
 * so what is to be removed is named there, and callers get the whole answer.
 */
const del = row("DELETE");

/** Gives every row of a group what they have in common; a row's own columns win. */
function group<Name extends string>(
  common: Pick<ApiOperation, "errors" | "bearer">,
  rows: Record<Name, GroupRow>,
): Readonly<Record<Name, ApiOperation>> {
  // The order of the two spreads lets a row override its group. `oidc` has `bearer: true`, and
  // `getCsrfToken` says `bearer: false`, so it ends with `errors: "factors"` and no access token.
  // The other way round, the group's `true` would win and the exceptions in `oidc` would be lost.
  const entries = Object.entries<GroupRow>(rows).map(([name, own]) => [
    name,
    { ...common, ...own },
  ]);
  // The pairs above are plain arrays to the type checker, so `fromEntries` returns `any` here. The
  // declared return type is therefore taken on trust, and a mistake in the merging above may pass
  // the type check. `Name` keeps the exact operation names for callers.
  return Object.fromEntries(entries);
}

/**
 * For operations that send a code or begin a check and are finished by a second call with the
 * challenge's id. Without that id the second call can't be made, so it has no substitute and its
 * absence is an error. Spread after a row's `body`, it leaves that as it is, having only `gives`
 * and `missing`.
 */
const challenge: Row = {
  gives: { challengeId: "challenge_id" },
  missing: "challenge id missing",
};
/**
 * Takes the user out of the answer, so that reading and updating the profile give the same shape.
 * An answer without a user is an error and not an empty profile.
 */
const user: Row = { gives: { user: "user" }, missing: "unexpected response" };
/**
 * Only the value for `gives`, not a whole `Row`, so that `getActivity` can add its paging members
 * to it. An answer without `data` counts as an empty list. `as const` keeps the pair a tuple; as
 * an ordinary array it wouldn't fit the type of `gives`.
 */
const list = { data: ["data", []] } as const;
/**
 * Shared by the two ways to register a passkey, `enrollWebAuthnOptions` and `registerOptions`.
 * Missing options become an empty object, but a missing challenge id is an error, since the
 * verifying call has to send it back. The operation `auth.passkeyOptions` has the same name but
 * doesn't use this: its callers get the whole answer.
 */
const passkeyOptions: Row = {
  gives: { challengeId: "challenge_id", publicKey: ["publicKey", {}] },
  missing: "missing challenge_id",
};
/**
 * Also only a value for `gives`: enrolling by SMS and by email give the same two ids, but each has
 * its own message for when one is missing.
 */
const factorChallenge = { factorId: "factor_id", challengeId: "challenge_id" };

/**
 * Operations by group and name; these names are for callers, and only the columns go to the
 * service. Before adding a row, look at what its group sets for `bearer`. In `auth`, `authFlow`
 * and `securityFlow` nothing is set, so a row that acts for the signed-in user has to say `bearer:
 * true` itself. In `account`, `invites`, `mfa`, `webauthn`, `tokens`, `oidc` and `security` the
 * token goes along unless the row says `bearer: false`, as those do that must work before anybody
 * has signed in.
 */
export const iamApi = {
  config: group({ errors: "account" }, { getPublicConfig: get("/v1/config") }),

  auth: group(
    { errors: "account" },
    {
      refresh: post("/v1/auth/token/refresh", { body: ["refresh_token"] }),
      currentUser: get("/v1/users/me", { bearer: true }),
      signOut: post("/v1/auth/signout", { bearer: true, body: [] }),
      signOutAll: post("/v1/auth/signout-all", {
        bearer: true,
        body: ["except_current"],
        gives: { revokedCount: ["revoked_count", 0] },
      }),
      updatePassword: post("/v1/auth/password", {
        bearer: true,
        body: ["current_password", "new_password", "revoke_other_sessions"],
      }),
      signInWithPassword: post("/v1/auth/signin/password", {
        body: ["password"],
        orNull: ["email", "phone"],
      }),
      signInAnonymously: post("/v1/auth/signin/anonymous", { body: [] }),
      signUp: post("/v1/auth/signup", {
        body: ["metadata", "consents"],
        orNull: ["email", "phone", "password", "name", "locale"],
      }),
      signInWithOtp: post("/v1/auth/otp", {
        body: ["identifier", "channel", "purpose", "locale"],
        ...challenge,
      }),
      verifyOtp: post("/v1/auth/otp/verify", { body: ["challenge_id", "code"] }),
      signInWithMagicLink: post("/v1/auth/magic-link", {
        body: ["email", "redirect_to", "purpose", "locale"],
      }),
      verifyMagicLink: post("/v1/auth/magic-link/verify", { body: ["token"] }),
      sendEmailVerification: post("/v1/auth/email/send", {
        body: ["email", "redirect_to", "locale"],
        ...challenge,
      }),
      verifyEmail: post("/v1/auth/email/verify", { orNull: ["token", "challenge_id", "code"] }),
      sendPhoneVerification: post("/v1/auth/phone/send", {
        bearer: true,
        body: ["phone", "channel", "locale"],
        ...challenge,
      }),
      verifyPhone: post("/v1/auth/phone/verify", { bearer: true, body: ["challenge_id", "code"] }),
      listOAuthProviders: get("/v1/auth/oauth"),
      startOAuth: get("/v1/auth/oauth/{provider}/start", {
        query: ["client_id", "redirect_to", "state", "code_challenge", "prompt", "login_hint"],
      }),
      startOAuthLink: get("/v1/auth/oauth/{provider}/link/start", {
        query: ["redirect_to", "state"],
      }),
      unlinkOAuth: post("/v1/auth/oauth/{provider}/unlink", {
        bearer: true,
        body: ["identity_id"],
      }),
      redeemImpersonation: post("/v1/auth/impersonation", { body: ["token"] }),
      verifyCaptcha: post("/v1/auth/captcha", { body: ["provider", "token", "action"] }),
      exchangeCode: post("/v1/auth/code", { body: ["grant_type", "code", "code_verifier"] }),
      exchangeOAuthCode: post("/v1/auth/oauth/exchange", { body: ["code", "code_verifier"] }),
      resetPasswordForEmail: post("/v1/auth/password/forgot", {
        body: ["email", "redirect_to", "locale", "captcha_token"],
      }),
      resetPassword: post("/v1/auth/password/reset", {
        body: ["new_password"],
        orNull: ["token", "challenge_id", "code"],
      }),
      stepUp: post("/v1/auth/step-up", {
        bearer: true,
        orNull: ["purpose", "required_aal", "max_age_seconds"],
      }),
      challengeMfa: post("/v1/auth/mfa/challenge", {
        body: ["flow_token", "factor_id", "type"],
        ...challenge,
      }),
      verifyMfa: post("/v1/auth/mfa/verify", {
        orNull: ["flow_token", "challenge_id", "factor_id", "code", "credential", "recovery_code"],
      }),
      passkeyOptions: post("/v1/auth/webauthn/options", { orNull: ["email", "username"] }),
      verifyPasskey: post("/v1/auth/webauthn/verify", { body: ["challenge_id", "credential"] }),
      switchGroup: post("/v1/auth/group", { bearer: true, body: ["group_id"] }),
      requestAccess: post("/v1/auth/request-access", {
        body: ["email", "reason", "locale", "captcha_token"],
        gives: { request: ["request", null] },
      }),
    },
  ),

  account: group(
    { errors: "account", bearer: true },
    {
      getProfile: get("/v1/users/me", user),
      updateProfile: patch("/v1/users/me", {
        body: ["name", "avatar_url", "locale", "metadata"],
        ...user,
      }),
      getDeletion: get("/v1/account/deletion"),
      requestDeletion: post("/v1/account/deletion", {
        body: ["password", "proof_token", "reason"],
      }),
      cancelDeletion: post("/v1/account/deletion/cancel", { body: ["password", "proof_token"] }),
      getCapabilities: get("/v1/account/capabilities", {
        gives: { capabilities: ["capabilities", {}] },
      }),
      getActivity: get("/v1/account/activity", {
        query: "as given",
        gives: { ...list, next_cursor: "next_cursor", has_more: "has_more" },
      }),
      startExport: post("/v1/account/export", {
        gives: { jobId: "job_id" },
        missing: "missing job_id",
      }),
      getExport: get("/v1/account/export/{job_id}", {
        gives: { status: ["status", ""], downloadUrl: ["download_url", null] },
      }),
      getConsents: get("/v1/account/consents", { gives: { consents: ["consents", []] } }),
      acceptConsents: post("/v1/account/consents", { body: ["accept"] }),
      listIdentities: get("/v1/account/identities", { gives: list }),
      unlinkIdentity: del("/v1/account/identities/{identity_id}"),
      startIdentityMerge: post("/v1/account/identity-merge", {
        body: ["target_identifier"],
        gives: { challengeId: "challenge_id" },
        missing: "missing challenge_id",
      }),
      confirmIdentityMerge: post("/v1/account/identity-merge/confirm", {
        body: ["challenge_id", "code"],
        gives: { user: "user", identities: ["identities", []] },
      }),
      listSessions: get("/v1/account/sessions", { gives: list }),
      getCurrentSession: get("/v1/account/sessions/current", { gives: { session: "session" } }),
      renameSession: patch("/v1/account/sessions/{session_id}", {
        body: ["device_name"],
        gives: { session: "session" },
      }),
      trustSession: post("/v1/account/sessions/{session_id}/trust", {
        body: ["duration_seconds"],
        gives: { session: "session" },
      }),
      revokeSession: del("/v1/account/sessions/{session_id}"),
      revokeAllSessions: post("/v1/account/sessions/revoke-all", {
        body: ["except_current"],
        gives: { revokedCount: ["revoked_count", 0] },
      }),
      checkPassword: post("/v1/account/password/check", { body: ["password"] }),
      verifyPassword: post("/v1/account/password/verify", {
        body: ["password"],
        orNull: ["challenge_id"],
      }),
      changeEmailStart: post("/v1/account/email", {
        body: ["new_email"],
        orNull: ["redirect_to", "locale"],
      }),
      changeEmailVerify: post("/v1/account/email/verify", {
        orNull: ["challenge_id", "code", "token"],
      }),
      changeEmailCancel: post("/v1/account/email/cancel", { query: ["token"] }),
      changePhoneStart: post("/v1/account/phone", { body: ["new_phone", "channel"] }),
      changePhoneVerify: post("/v1/account/phone/verify", { body: ["challenge_id", "code"] }),
    },
  ),

  invites: group(
    { errors: "invites", bearer: true },
    {
      create: post("/v1/invites", {
        body: ["email", "redirect_to"],
        gives: { invite: "invite", quota: "quota" },
        missing: "unexpected invite response",
      }),
      list: get("/v1/invites", {
        gives: { invites: ["invites", []], quota: ["quota", { cap: 0, used: 0, left: 0 }] },
      }),
      revoke: del("/v1/invites/{invite_id}"),
    },
  ),

  mfa: group(
    { errors: "factors", bearer: true },
    {
      listFactors: get("/v1/mfa/factors", { gives: list }),
      enrollTotp: post("/v1/mfa/totp", {
        body: ["name"],
        gives: {
          factorId: "factor_id",
          secret: "secret",
          otpauthUrl: "otpauth_url",
          qrSvg: ["qr_svg", null],
        },
        missing: "incomplete totp enroll response",
      }),
      verifyTotp: post("/v1/mfa/totp/verify", {
        body: ["factor_id", "code"],
        gives: { factor: "factor" },
      }),
      enrollSms: post("/v1/mfa/sms", {
        body: ["phone"],
        gives: factorChallenge,
        missing: "incomplete sms enroll response",
      }),
      enrollEmail: post("/v1/mfa/email", {
        body: ["email"],
        gives: factorChallenge,
        missing: "incomplete email enroll response",
      }),
      enrollWebAuthnOptions: post("/v1/mfa/webauthn/options", {
        body: ["name"],
        ...passkeyOptions,
      }),
      enrollWebAuthnVerify: post("/v1/mfa/webauthn/verify", {
        body: ["challenge_id", "credential"],
        gives: { factor: "factor" },
      }),
      generateRecoveryCodes: post("/v1/mfa/recovery-codes", {
        body: ["regenerate"],
        gives: { codes: ["codes", []] },
      }),
      removeFactor: del("/v1/mfa/factors/{factor_id}"),
    },
  ),

  webauthn: group(
    { errors: "factors", bearer: true },
    {
      registerOptions: post("/v1/webauthn/options", {
        orNull: ["name", "resident_key", "user_verification"],
        ...passkeyOptions,
      }),
      registerVerify: post("/v1/webauthn/credentials", {
        body: ["challenge_id", "credential"],
        orNull: ["name"],
        gives: { credential: "credential" },
      }),
      listCredentials: get("/v1/webauthn/credentials", { gives: list }),
      renameCredential: patch("/v1/webauthn/credentials/{credential_id}", {
        body: ["name"],
        gives: { credential: "credential" },
      }),
      deleteCredential: del("/v1/webauthn/credentials/{credential_id}"),
    },
  ),

  tokens: group(
    { errors: "factors", bearer: true },
    {
      introspect: post("/v1/token/introspect", { body: ["token"] }),
      revoke: post("/v1/token/revoke", { body: ["token", "session_id", "reason"] }),
      verify: post("/v1/token/verify", { body: ["token", "audience"] }),
      getCurrent: get("/v1/token/current"),
    },
  ),

  oidc: group(
    { errors: "factors", bearer: true },
    {
      getCsrfToken: get("/v1/oidc/csrf", { bearer: false }),
      getDevice: get("/v1/oidc/device", { query: ["user_code"] }),
      approveDevice: post("/v1/oidc/device/approve", { body: ["user_code"] }),
      denyDevice: post("/v1/oidc/device/deny", { body: ["user_code"] }),
      // Another site's sign-in may begin before anybody is signed in here.
      getInteraction: get("/v1/oidc/interactions/{interaction_id}", { bearer: false }),
      loginInteraction: post("/v1/oidc/interactions/{interaction_id}/login", {
        bearer: false,
        body: ["flow_token"],
      }),
      consentInteraction: post("/v1/oidc/interactions/{interaction_id}/consent", {
        body: ["granted_scopes", "remember"],
      }),
      rejectInteraction: post("/v1/oidc/interactions/{interaction_id}/reject", {
        bearer: false,
        body: ["error", "error_description"],
      }),
      listGrants: get("/v1/oidc/grants", { query: "as given" }),
      revokeGrant: del("/v1/oidc/grants/{grant_id}"),
    },
  ),

  security: group(
    { errors: "security", bearer: true },
    {
      listIncidents: get("/v1/security/incidents", { query: "as given" }),
      getIncident: get("/v1/security/incidents/{incident_id}"),
      listDevices: get("/v1/security/devices", { query: "as given" }),
      registerDevice: post("/v1/security/devices", { body: ["name"] }),
      updateDevice: post("/v1/security/devices/{device_id}", { body: "as given" }),
    },
  ),

  /** Every answer but the last is the whole state of the flow. */
  authFlow: group(
    { errors: "flow" },
    {
      start: post("/v1/auth/flow", {
        body: [
          "kind",
          "method",
          "email",
          "phone",
          "provider",
          "password",
          "name",
          "captcha_token",
          "redirect_to",
          "locale",
          "invite_token",
          "consents",
          "cookie_mode",
        ],
      }),
      current: get("/v1/auth/flow"),
      byToken: get("/v1/auth/flow/{flow_token}"),
      submit: post("/v1/auth/flow/{flow_token}", { body: ["action", "payload"] }),
      resend: post("/v1/auth/flow/{flow_token}/resend"),
      abandon: del("/v1/auth/flow/{flow_token}"),
    },
  ),

  /** The flow's token travels in the header `X-Security-Token`; every answer is the whole state. */
  securityFlow: group(
    { errors: "security" },
    {
      start: post("/v1/security/flow", {
        bearer: true,
        body: ["incident_id", "device_id", "session_id"],
      }),
      recover: post("/v1/security/recover", { body: "as given" }),
      exchange: post("/v1/security/exchange", { body: ["continuation_token", "exchange_key"] }),
      current: get("/v1/security/flow"),
      submit: post("/v1/security/flow/actions", { body: "as given" }),
      resend: post("/v1/security/flow/resend"),
    },
  ),
};
