import { isRecord } from "@/lib/is-record";
import { type ApiOperation, iamApi } from "../api-paths";
import { type ClientIdentity, clientHeaders, iamStorageKey } from "../client-identity";
import { IamHttpClient } from "../http-client";
import { IamAuthError, type IamResult, toIamError } from "../iam-error";
import { type OperationInput, operationResult } from "../operation";
import type { IamAuthClient } from "../session/iam-auth-client";
import { forgiving, probeLocalStorage } from "../storage";
import { followTabs } from "../tabs";

export type AuthFlowStep =
  | "verify_email"
  | "verify_phone"
  | "mfa_required"
  | "step_up"
  | "set_password"
  | "accept_consents"
  | "request_access"
  | "awaiting_approval"
  | "blocked"
  | "collect_credentials";

/** The service's answer, kept unchanged. */
export type AuthFlowState = {
  flow_token?: string;
  kind?: "signin" | "signup" | "recovery";
  status: "pending" | "completed" | "expired" | "aborted";
  step?: AuthFlowStep;
  next_actions?: string[];
  expires_at?: string;
  challenge?: {
    channel?: string;
    attempts_left?: number;
    expires_at?: string;
    resend_at?: string;
  } | null;
  /** Where the code went. */
  contact?: { email_masked?: string | null; phone_masked?: string | null } | null;
  consents_required?: { key?: string; version?: string; url?: string | null }[];
  /** Why the service refused or blocked the step. */
  error?: { code?: string; message?: string } | null;
  /** The tokens of a completed sign-in. */
  session?: unknown;
  /** Whom the link of a mail signs in; without an id somebody who is only registering. */
  account?: { id?: string; name?: string } | null;
};

export type AuthFlowResult = { state: AuthFlowState | null; error: IamAuthError | null };
export type AuthFlowListener = (state: AuthFlowState | null, error: IamAuthError | null) => void;

export type AuthFlowStart = {
  kind: "signin" | "signup" | "recovery";
  method?: "password" | "magic_link" | "phone_otp";
  email?: string;
  phone?: string;
  provider?: string;
  password?: string;
  name?: string;
  captchaToken?: string;
  redirectTo?: string;
  locale?: string;
  inviteToken?: string;
  consents?: readonly { key: string; version: string }[];
  cookieMode?: boolean;
};

export type AuthFlowOptions = ClientIdentity & {
  storageKey?: string;
  multiTab?: boolean;
  /** Takes over the session of a completed flow. */
  auth?: IamAuthClient;
};

const isState = (value: unknown): value is AuthFlowState =>
  isRecord(value) && typeof value.status === "string";

/**
 * Runs sign-in, sign-up and recovery, whose steps the service decides.
 *
 *   no flow ─start, resume─► pending ─submit, resend─► pending … ─► completed, expired or aborted
 *   any ─abandon─► no flow
 *
 * The flow's token lies in local storage: the flow survives a reload, and other tabs can go on with
 * it. Only a service out of reach makes an operation throw.
 */
export class AuthFlowClient {
  readonly #options: AuthFlowOptions;
  readonly #client: IamHttpClient;
  readonly #storage = forgiving(probeLocalStorage());
  readonly #storageKey: string;
  readonly #tellTabs: (message: { cleared: true }) => void = () => {};
  readonly #listeners = new Set<AuthFlowListener>();
  #state: AuthFlowState | null = null;
  /** Grows when the flow is replaced or given up: answers to an earlier one are dropped. */
  #flowNumber = 0;

  constructor(options: AuthFlowOptions) {
    this.#options = options;
    this.#client = new IamHttpClient(options.baseUrl);
    this.#storageKey = options.storageKey ?? iamStorageKey(options, "auth.flow");
    if (options.multiTab !== false) {
      this.#tellTabs = followTabs("iam:flow", [this.#storageKey], () => void this.#followTab());
    }
  }

  async start(input: AuthFlowStart): Promise<AuthFlowResult> {
    await this.#options.auth?.ready;
    return this.#advance(++this.#flowNumber, iamApi.authFlow.start, input);
  }

  redeemInvite(inviteToken: string, more: Partial<AuthFlowStart> = {}): Promise<AuthFlowResult> {
    return this.start({ ...more, kind: "signup", inviteToken });
  }

  submit(action: string, payload: object = {}): Promise<AuthFlowResult> {
    return this.#goOn(iamApi.authFlow.submit, { action, payload });
  }

  verifyEmail(payload: { code: string } | { token: string }): Promise<AuthFlowResult> {
    return this.submit("verify_email", payload);
  }

  setPassword(password: string): Promise<AuthFlowResult> {
    return this.submit("set_password", { password });
  }

  resend(): Promise<AuthFlowResult> {
    return this.#goOn(iamApi.authFlow.resend);
  }

  /** Goes on with the flow that the service knows for this browser, else with the stored one. */
  async resume(): Promise<AuthFlowResult> {
    const number = ++this.#flowNumber;
    const { data, error } = await this.#ask(iamApi.authFlow.current);
    if (number !== this.#flowNumber) return this.#unchanged();
    if (!error && isState(data)) return this.#enter(data);
    const token = await this.#read();
    if (token) return this.resumeByToken(token);
    return this.#change(null);
  }

  async resumeByToken(flowToken: string): Promise<AuthFlowResult> {
    const number = ++this.#flowNumber;
    await this.#storage.set(this.#storageKey, flowToken);
    return this.#advance(number, iamApi.authFlow.byToken, { flowToken });
  }

  /** How another flow stands, for somebody who may not want to go on with it. Changes nothing here. */
  async look(flowToken: string): Promise<AuthFlowState | null> {
    const { data, error } = await this.#ask(iamApi.authFlow.byToken, { flowToken });
    return !error && isState(data) ? data : null;
  }

  /** The flow is over here in every case; the error says that the service doesn't know of it. */
  async abandon(): Promise<AuthFlowResult> {
    const number = ++this.#flowNumber;
    const flowToken = await this.#token();
    let error: IamAuthError | null = null;
    try {
      if (flowToken) ({ error } = await this.#ask(iamApi.authFlow.abandon, { flowToken }));
    } catch (failure) {
      error = toIamError(failure, "network_error", "Network request failed");
    }
    if (number !== this.#flowNumber) return this.#unchanged(); // the next flow has begun
    await this.#forget();
    this.#change(null);
    return { state: null, error };
  }

  /** Calls the listener at once and after every change; gives the function that removes it. */
  onChange(listener: AuthFlowListener): () => void {
    const entry: AuthFlowListener = (state, error) => listener(state, error);
    this.#listeners.add(entry);
    entry(this.#state, null);
    return () => this.#listeners.delete(entry);
  }

  currentState(): AuthFlowState | null {
    return this.#state;
  }

  async #ask(operation: ApiOperation, input?: OperationInput): Promise<IamResult<unknown>> {
    const headers = { ...clientHeaders(this.#options), ...this.#options.auth?.headers() };
    return operationResult(operation, await this.#client.ask(operation, input, headers));
  }

  /** A step of the flow that is under way. */
  async #goOn(operation: ApiOperation, input?: OperationInput): Promise<AuthFlowResult> {
    const number = this.#flowNumber;
    const flowToken = await this.#token();
    if (flowToken) return this.#advance(number, operation, { ...input, flowToken });
    return this.#fail(new IamAuthError("no active flow", "no_active_flow"));
  }

  async #advance(
    number: number,
    operation: ApiOperation,
    input: OperationInput,
  ): Promise<AuthFlowResult> {
    const { data, error } = await this.#ask(operation, input);
    if (number !== this.#flowNumber) return this.#unchanged();
    if (error) return this.#fail(error);
    if (isState(data)) return this.#enter(data);
    return this.#fail(new IamAuthError("unusable flow response", "invalid_response"));
  }

  /** Takes over a state that the service has sent. */
  async #enter(state: AuthFlowState): Promise<AuthFlowResult> {
    if (state.flow_token) await this.#storage.set(this.#storageKey, state.flow_token);
    const { auth } = this.#options;
    if (state.status === "completed" && state.session && auth) {
      try {
        await auth.acceptFlowSession(state.session);
      } catch (failure) {
        // The token stays, so that a reload can try again.
        return this.#change(
          state,
          toIamError(failure, "flow_request_failed", "flow request failed"),
        );
      }
    }
    if (state.status !== "pending") await this.#forget();
    return this.#change(state);
  }

  #change(state: AuthFlowState | null, error: IamAuthError | null = null): AuthFlowResult {
    this.#state = state;
    for (const listener of [...this.#listeners]) listener(state, error);
    return { state, error };
  }

  #fail(error: IamAuthError): AuthFlowResult {
    this.#change(this.#state, error);
    return { state: null, error };
  }

  #unchanged(): AuthFlowResult {
    return { state: this.#state, error: null };
  }

  async #followTab(): Promise<void> {
    if (this.#state && !(await this.#read())) this.#change(null);
  }

  async #token(): Promise<string | null> {
    return this.#state?.flow_token ?? (await this.#read());
  }

  #read(): Promise<string | null> {
    return this.#storage.get(this.#storageKey);
  }

  async #forget(): Promise<void> {
    await this.#storage.remove(this.#storageKey);
    this.#tellTabs({ cleared: true });
  }
}

export const createAuthFlowClient = (options: AuthFlowOptions): AuthFlowClient =>
  new AuthFlowClient(options);
