import { isRecord } from "@/lib/is-record";
import { OneByOne } from "@/lib/one-by-one";
import { parseJson } from "@/lib/parse-json";
import { type ApiOperation, iamApi } from "../api-paths";
import { iamStorageKey } from "../client-identity";
import { IamHttpClient } from "../http-client";
import { IamAuthError, toIamError } from "../iam-error";
import { type OperationInput, operationResult } from "../operation";
import type { IamAuthClient } from "../session/iam-auth-client";
import {
  createPasskey,
  hasPasskeys,
  type PasskeyRecord,
  signWithPasskey,
} from "../session/passkeys";
import type { IamClientOptions } from "../session/session-keeper";
import { forgiving } from "../storage";
import { continuationFromUrl, hideContinuation } from "./continuation";
import type { SecurityFlowAction, SecurityFlowState } from "./security-flow-state";
import { createSecurityStorage } from "./security-storage";

export type SecurityFlowResult = { state: SecurityFlowState | null; error: IamAuthError | null };
export type SecurityFlowListener = (
  state: SecurityFlowState | null,
  error: IamAuthError | null,
) => void;

/** A continuation from a link, with the key that lets this tab alone repeat its exchange. */
type Exchange = { token: string; key: string };

const api = iamApi.securityFlow;
const flowIsGone: ReadonlySet<string> = new Set(["flow_expired", "flow_not_found"]);

const isState = (value: unknown): value is SecurityFlowState =>
  isRecord(value) && Array.isArray(value.next_actions) && typeof value.version === "number";

function parseExchange(text: string | null): Exchange | null {
  const value = parseJson(text);
  return isRecord(value) && typeof value.token === "string" && typeof value.key === "string"
    ? { token: value.token, key: value.key }
    : null;
}

const newExchangeKey = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(32)), (byte) =>
    byte.toString(16).padStart(2, "0"),
  ).join("");

/**
 * Runs the account's security scenarios: the service says which actions may come next.
 *
 *   no flow ─start, recover, link─► pending ─submit─► pending … ─► completed or expired
 *   any ─the service no longer knows the flow─► no flow
 *
 * Requests go out strictly one after the other, so that each action meets the state, and carries the
 * version, that the one before it left. Nothing here throws.
 */
export class IamSecurityFlow {
  readonly #options: IamClientOptions;
  readonly #auth: IamAuthClient;
  readonly #client: IamHttpClient;
  readonly #storage: ReturnType<typeof forgiving>;
  readonly #tokenKey: string;
  readonly #exchangeKey: string;
  readonly #listeners = new Set<SecurityFlowListener>();
  #state: SecurityFlowState | null = null;
  readonly #tasks = new OneByOne();

  constructor(options: IamClientOptions, auth: IamAuthClient) {
    this.#options = options;
    this.#auth = auth;
    this.#client = new IamHttpClient(options.baseUrl);
    this.#storage = forgiving(options.securityStorage ?? createSecurityStorage());
    this.#tokenKey = iamStorageKey(options, "security.flow");
    this.#exchangeKey = `${this.#tokenKey}.exchange`;
  }

  /** Opens the scenario for an incident, a device or a session of the signed-in user. */
  start(input: {
    incidentId?: string;
    deviceId?: string;
    sessionId?: string;
  }): Promise<SecurityFlowResult> {
    return this.#inTurn(async () => {
      await this.#auth.ready;
      return this.#ask(api.start, "", input, this.#auth.client);
    });
  }

  recover(body: { identifier: string; contact: string }): Promise<SecurityFlowResult> {
    return this.#inTurn(() => this.#ask(api.recover, "", body));
  }

  exchange(continuation: string): Promise<SecurityFlowResult> {
    return this.#inTurn(async () => this.#runExchange(await this.#prepareExchange(continuation)));
  }

  /** Goes on where a link from the mailbox leads, and takes its secret out of the address bar. */
  continueFromURL(url: string): Promise<SecurityFlowResult> {
    return this.#inTurn(async () => {
      const continuation = continuationFromUrl(url);
      if (!continuation) return this.#refuse("Missing continuation", "invalid_token");
      const exchange = await this.#prepareExchange(continuation);
      hideContinuation(url);
      return this.#runExchange(exchange);
    });
  }

  resumeByToken(token: string): Promise<SecurityFlowResult> {
    return this.#inTurn(() => this.#ask(api.current, token));
  }

  /** Goes on with this tab's flow, or with an exchange that a reload interrupted. */
  resume(): Promise<SecurityFlowResult> {
    return this.#inTurn(async () => {
      const token = await this.#token();
      if (token) return this.#ask(api.current, token);
      const exchange = parseExchange(await this.#storage.get(this.#exchangeKey));
      return exchange ? this.#runExchange(exchange) : { state: null, error: null };
    });
  }

  submit(action: SecurityFlowAction, payload: object = {}): Promise<SecurityFlowResult> {
    return this.#inTurn(async () => {
      const state = this.#state;
      if (!state?.flow_token || !state.next_actions.includes(action)) {
        return this.#refuse("Action is not available in this flow", "invalid_flow_action");
      }
      const body = { ...payload, action, version: state.version };
      return this.#ask(api.submit, state.flow_token, body);
    });
  }

  resend(): Promise<SecurityFlowResult> {
    return this.#inTurn(async () => {
      const token = await this.#token();
      if (!token) return this.#refuse("No active flow", "no_active_flow");
      return this.#ask(api.resend, token);
    });
  }

  // The two operations with passkeys submit actions, so they must not take a turn of their own.

  async verifyPasskey(): Promise<SecurityFlowResult> {
    const challenge = this.#state?.challenge;
    if (!challenge || !hasPasskeys()) {
      return this.#refuse("Passkey challenge is unavailable", "invalid_flow_action");
    }
    return this.#withPasskey(
      "verification",
      () => signWithPasskey(challenge),
      (credential) => this.submit("verify_mfa", { factor_id: "passkey", credential }),
    );
  }

  async registerRecoveryPasskey(): Promise<SecurityFlowResult> {
    const begun = await this.submit("begin_passkey");
    const challenge = begun.state?.challenge;
    if (begun.error || !challenge) return begun;
    if (!hasPasskeys()) return this.#refuse("Passkey registration failed", "passkey_failed");
    return this.#withPasskey(
      "registration",
      () => createPasskey(challenge),
      (credential) => this.submit("finish_passkey", { credential }),
    );
  }

  cancelDeletion(requestId: string): Promise<SecurityFlowResult> {
    return this.submit("cancel_deletion", { request_id: requestId });
  }

  confirmActivity(): Promise<SecurityFlowResult> {
    return this.submit("confirm_activity");
  }

  reportActivity(
    input: { allSessions?: boolean; sessionId?: string } = {},
  ): Promise<SecurityFlowResult> {
    const { allSessions = false, sessionId } = input;
    return this.submit("report_activity", { all_sessions: allSessions, session_id: sessionId });
  }

  verifyCode(code: string): Promise<SecurityFlowResult> {
    return this.submit("verify_code", { code });
  }

  setPassword(password: string): Promise<SecurityFlowResult> {
    return this.submit("set_password", { new_password: password });
  }

  requestSupport(
    body: { identifier?: string; contact?: string; message?: string } = {},
  ): Promise<SecurityFlowResult> {
    return this.submit("request_support", body);
  }

  abandon(): Promise<SecurityFlowResult> {
    return this.submit("abandon");
  }

  /** Drops the flow here; the service keeps it. Whoever signs in next mustn't see it. */
  forget(): Promise<SecurityFlowResult> {
    return this.#inTurn(async () => {
      await this.#storage.remove(this.#tokenKey);
      this.#state = null;
      return this.#publish(null);
    });
  }

  /** Calls the listener at once and after every answer; gives the function that removes it. */
  onChange(listener: SecurityFlowListener): () => void {
    const entry: SecurityFlowListener = (state, error) => listener(state, error);
    this.#listeners.add(entry);
    entry(this.#state, null);
    return () => this.#listeners.delete(entry);
  }

  currentState(): SecurityFlowState | null {
    return this.#state;
  }

  /** Runs a task when all earlier ones are done. What it throws becomes its error. */
  #inTurn(task: () => Promise<SecurityFlowResult>): Promise<SecurityFlowResult> {
    return this.#tasks.run(async () => {
      try {
        return await task();
      } catch (failure) {
        return this.#publish(toIamError(failure, "network_error", "Network request failed"));
      }
    });
  }

  async #ask(
    operation: ApiOperation,
    flowToken: string,
    input?: OperationInput,
    client = this.#client,
  ): Promise<SecurityFlowResult> {
    const { clientId, environment = "live" } = this.#options;
    const answer = await client.ask(operation, input, {
      "X-Client-Id": clientId,
      "X-Environment": environment,
      "X-Security-Token": flowToken,
    });
    const { data, error } = operationResult<unknown>(operation, answer);
    if (!error) return this.#enter(data);
    if (flowIsGone.has(error.code)) {
      await this.#storage.remove(this.#tokenKey);
      this.#state = null;
    }
    return this.#publish(error);
  }

  /** Takes over a state that the service has sent, with everything that follows from it. */
  async #enter(state: unknown): Promise<SecurityFlowResult> {
    if (!isState(state)) {
      return this.#publish(new IamAuthError("Invalid security flow response", "invalid_response"));
    }
    this.#state = state;
    const { flow_token: token, error_code: code, revoked_session_ids: revoked = [] } = state;
    if (token && state.outcome === "sign_in_approved") this.#auth.setSecuritySignInProof(token);
    if (token && state.status === "pending") await this.#storage.set(this.#tokenKey, token);
    else await this.#storage.remove(this.#tokenKey);
    if (revoked.length > 0) await this.#auth.clearRevokedSecuritySession(revoked);
    if (!code) return this.#publish(null);
    const message = state.error_message || code.replaceAll("_", " ");
    return this.#publish(new IamAuthError(message, code));
  }

  /** Binds a continuation to a key of this tab and saves both, before anything is sent. */
  async #prepareExchange(continuation: string): Promise<Exchange> {
    const saved = parseExchange(await this.#storage.get(this.#exchangeKey));
    const exchange =
      saved?.token === continuation ? saved : { token: continuation, key: newExchangeKey() };
    if (exchange !== saved) {
      const text = JSON.stringify(exchange);
      await this.#storage.set(this.#exchangeKey, text);
      if ((await this.#storage.get(this.#exchangeKey)) !== text) {
        throw new IamAuthError("Cannot save continuation", "storage_error");
      }
    }
    await this.#storage.remove(this.#tokenKey);
    this.#state = null;
    return exchange;
  }

  async #runExchange({ token, key }: Exchange): Promise<SecurityFlowResult> {
    const result = await this.#ask(api.exchange, "", {
      continuationToken: token,
      exchangeKey: key,
    });
    // After any other failure the record stays, and a resume repeats the exchange with its key.
    const code = result.error?.code;
    if (!code || code === "invalid_token" || flowIsGone.has(code)) {
      await this.#storage.remove(this.#exchangeKey);
    }
    return result;
  }

  async #withPasskey(
    what: "verification" | "registration",
    ask: () => Promise<PasskeyRecord | null>,
    submit: (credential: PasskeyRecord) => Promise<SecurityFlowResult>,
  ): Promise<SecurityFlowResult> {
    try {
      const credential = await ask();
      if (credential) return await submit(credential);
      return this.#refuse(`Passkey ${what} cancelled`, "passkey_failed");
    } catch (failure) {
      const message = failure instanceof Error && failure.message;
      return this.#refuse(message || `Passkey ${what} failed`, "passkey_failed");
    }
  }

  async #token(): Promise<string | null> {
    return this.#state?.flow_token ?? (await this.#storage.get(this.#tokenKey));
  }

  /** An error that concerns only the caller. */
  #refuse(message: string, code: IamAuthError["code"]): SecurityFlowResult {
    return { state: this.#state, error: new IamAuthError(message, code) };
  }

  #publish(error: IamAuthError | null): SecurityFlowResult {
    for (const listener of [...this.#listeners]) listener(this.#state, error);
    return { state: this.#state, error };
  }
}
