import { clamp } from "@/lib/clamp";
import { SingleFlight } from "@/lib/single-flight";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { iamApi } from "../api-paths";
import { type ClientIdentity, clientHeaders, iamStorageKey } from "../client-identity";
import { IamHttpClient, type IamRequest, sendRequest } from "../http-client";
import { IamAuthError, iamErrorFromResponse } from "../iam-error";
import type { IamAnswer } from "../operation";
import { forgiving, IamMemoryStorage, type KeyValueStorage, probeLocalStorage } from "../storage";
import { followTabs, storageArrival } from "../tabs";
import { decodeJwt } from "./jwt";
import { runAlone } from "./refresh-lock";
import { endsSession, refreshDueAt, retryWaitMs } from "./refresh-rules";
import {
  type IamUser,
  isTokenSet,
  type SessionRecord,
  sessionFromAnswer,
  toSessionRecord,
  userFromAnswer,
} from "./session-record";
import { StoredSession } from "./stored-session";

export type IamClientOptions = ClientIdentity & {
  /** Keep the session in storage and share it among tabs. On unless false, as the next flags. */
  persistSession?: boolean;
  storage?: KeyValueStorage;
  storageKey?: string;
  autoRefresh?: boolean;
  refreshMarginSeconds?: number;
  multiTab?: boolean;
  securityStorage?: KeyValueStorage;
};

export type AuthStateEvent =
  | "INITIAL_SESSION"
  | "SIGNED_IN"
  | "SIGNED_OUT"
  /** This tab refreshed the tokens, or another tab stored a different session. */
  | "TOKEN_REFRESHED"
  | "USER_UPDATED";
export type AuthStateListener = (event: AuthStateEvent, session: SessionRecord | null) => void;

/** A longer wait would make the timer fire at once. */
const longestTimerMs = 2 ** 31 - 1;

/**
 * Holds the session and keeps it alive.
 *
 *   loading ──────────────► signed out, or signed in with a timer for the refresh
 *   signed in ─timer, 401─► refreshing: one at a time in all tabs; others wait for its result
 *   refreshing ─answer────► signed in with new tokens
 *   refreshing ─refused───► signed out, in every tab
 *   refreshing ─otherwise─► back-off: still signed in, asks again after a growing pause
 *
 * The stored record is the tabs' common truth. Whoever changes it says so on a channel, and the
 * others read it again.
 */
export class SessionKeeper {
  readonly client: IamHttpClient;
  /** Completes when the device token and then the stored session are loaded. */
  readonly ready: Promise<void>;

  protected readonly options: IamClientOptions;
  readonly #storage: KeyValueStorage;
  readonly #stored: StoredSession | null;
  readonly #deviceKey: string;
  readonly #tellTabs: (message: { at: number }) => void = () => {};
  readonly #listeners = new Set<AuthStateListener>();
  readonly #refreshes = new SingleFlight<boolean>();

  #session: SessionRecord | null = null;
  /** When the tokens were stored; 0 for those found at the start. */
  #storedAt = 0;
  #deviceToken: string | null = null;
  #securityProof: string | null = null;
  #refreshTimer: ReturnType<typeof setTimeout> | undefined;
  #refreshFailures = 0;
  /** During back-off, when to ask again. */
  #refreshRetryAt = 0;
  /** A completed flow's user is being fetched: the session in place must not change by itself. */
  #acceptingFlow = false;

  constructor(options: IamClientOptions) {
    this.options = options;
    const persist = options.persistSession !== false;
    this.#storage = persist ? (options.storage ?? probeLocalStorage()) : new IamMemoryStorage();
    this.#stored = persist
      ? new StoredSession(this.#storage, options.storageKey ?? "iam.session")
      : null;
    this.#deviceKey = iamStorageKey(options, "device");
    this.client = new IamHttpClient(options.baseUrl, (request) => this.#send(request));
    if (this.#stored && options.multiTab !== false) {
      this.#tellTabs = followTabs("iam:auth", [this.#stored.key, this.#deviceKey], () => {
        void this.#loadDeviceToken();
        void this.#reloadFromStorage();
      });
    }
    this.ready = this.#load();
  }

  /** The headers that tell the service which client and which device is asking. */
  readonly headers = (): Record<string, string> => ({
    ...clientHeaders(this.options),
    ...this.#deviceHeaders(),
  });

  async getSession(): Promise<SessionRecord | null> {
    await this.ready;
    return this.#session;
  }

  async getUser(): Promise<IamUser | null> {
    return (await this.getSession())?.user ?? null;
  }

  /** The first call comes once the stored session is loaded, and never before this returns. */
  onAuthStateChange(listener: AuthStateListener): { unsubscribe: () => void } {
    const entry: AuthStateListener = (event, session) => listener(event, session);
    this.#listeners.add(entry);
    void this.ready.then(() => {
      if (this.#listeners.has(entry)) this.#tell(entry, "INITIAL_SESSION");
    });
    return { unsubscribe: () => void this.#listeners.delete(entry) };
  }

  /** Gives the session as it then is: null after a refusal. */
  async refreshSession(): Promise<SessionRecord | null> {
    await this.refreshSingleFlight();
    return this.#session;
  }

  /** True when there are new tokens. During back-off it is false without asking the service. */
  async refreshSingleFlight(): Promise<boolean> {
    await this.ready;
    if (Date.now() < this.#refreshRetryAt) {
      this.#scheduleRefresh();
      return false;
    }
    return this.#refreshes.run("", () => this.#doRefresh());
  }

  /** Signs in with the tokens of a completed flow. Fails with an exception and changes nothing. */
  async acceptFlowSession(tokens: unknown): Promise<void> {
    if (!isTokenSet(tokens)) {
      throw new IamAuthError("unusable session in flow response", "invalid_response");
    }
    await this.ready;
    this.#acceptingFlow = true;
    clearTimeout(this.#refreshTimer);
    let user: IamUser;
    try {
      user = await this.#fetchUser(tokens.access_token);
    } finally {
      this.#acceptingFlow = false;
      this.#scheduleRefresh();
    }
    await this.setSession(toSessionRecord(tokens, user), "SIGNED_IN");
  }

  /** Sent with every request until the next session is set. */
  setSecuritySignInProof(token: string): void {
    this.#securityProof = token;
  }

  /** From now on the service recognises this device. */
  async rememberSecurityDevice(token: string): Promise<void> {
    this.#deviceToken = token;
    await forgiving(this.#storage).set(this.#deviceKey, token);
    this.#tellTabs({ at: Date.now() });
  }

  /** Ends the session when it is among those that a security action revoked. */
  async clearRevokedSecuritySession(sessionIds: readonly string[], isCurrent = false) {
    await this.ready;
    if (!this.#session) return;
    const ownId = decodeJwt(this.#session.access_token)?.sid;
    if (isCurrent || (typeof ownId === "string" && sessionIds.includes(ownId))) {
      await this.setSession(null, "SIGNED_OUT");
    }
  }

  protected get session(): SessionRecord | null {
    return this.#session;
  }

  /** The session is in place and announced at once; the result completes when it is stored. */
  protected async setSession(session: SessionRecord | null, event: AuthStateEvent): Promise<void> {
    this.#take(session);
    if (session) this.#securityProof = null;
    const written = this.#stored?.write(session);
    this.#scheduleRefresh();
    this.#emit(event);
    await written;
    this.#tellTabs({ at: Date.now() });
  }

  #deviceHeaders(): Record<string, string> {
    return {
      ...(this.#deviceToken && { "X-Device-Token": this.#deviceToken }),
      ...(this.#securityProof && { "X-Security-Proof": this.#securityProof }),
    };
  }

  async #load(): Promise<void> {
    await this.#loadDeviceToken();
    const stored = await this.#stored?.readNews();
    this.#session = stored ?? null;
    this.#scheduleRefresh();
  }

  async #loadDeviceToken(): Promise<void> {
    const stored = await forgiving(this.#storage).get(this.#deviceKey);
    this.#deviceToken = stored ?? this.#deviceToken;
  }

  /** Takes over what another tab has stored. */
  async #reloadFromStorage(): Promise<void> {
    const before = this.#session;
    const stored = await this.#stored?.readNews();
    if (stored === undefined || this.#session !== before) return;
    const isSame =
      stored?.access_token === before?.access_token &&
      stored?.refresh_token === before?.refresh_token;
    if (isSame) {
      this.#session = stored;
      return;
    }
    this.#take(stored);
    this.#scheduleRefresh();
    this.#emit(stored ? "TOKEN_REFRESHED" : "SIGNED_OUT");
  }

  #take(session: SessionRecord | null): void {
    this.#session = session;
    this.#storedAt = Date.now();
    this.#refreshFailures = 0;
    this.#refreshRetryAt = 0;
  }

  #emit(event: AuthStateEvent): void {
    for (const listener of [...this.#listeners]) this.#tell(listener, event);
  }

  #tell(listener: AuthStateListener, event: AuthStateEvent): void {
    try {
      listener(event, this.#session);
    } catch (error) {
      // One broken listener must neither silence the others nor undo a sign-in.
      console.error(error);
      appTelemetry.capture(error, { groupKey: "auth.listener" });
    }
  }

  #scheduleRefresh(): void {
    clearTimeout(this.#refreshTimer);
    const { autoRefresh, refreshMarginSeconds = 30 } = this.options;
    if (autoRefresh === false || this.#acceptingFlow || !this.#session?.refresh_token) return;
    const due =
      this.#refreshRetryAt ||
      refreshDueAt(this.#session.expires_at, this.#storedAt, refreshMarginSeconds * 1000);
    const wait = clamp(due - Date.now(), 0, longestTimerMs);
    this.#refreshTimer = setTimeout(() => void this.refreshSingleFlight(), wait);
  }

  async #doRefresh(): Promise<boolean> {
    const token = this.#session?.refresh_token;
    if (!token || this.#acceptingFlow) return false;
    clearTimeout(this.#refreshTimer);
    const stored = this.#stored;
    if (!stored) return this.#exchange(token);
    // The service takes each refresh token once, and all tabs hold the same one.
    const refreshOnce = async () => {
      await this.#reloadFromStorage();
      if (this.#session?.refresh_token !== token) return this.#session !== null;
      return this.#exchange(token);
    };
    return runAlone(`iam:refresh:${stored.key}`, refreshOnce, () => stored.arrival());
  }

  /** Changes a refresh token into a new session. */
  async #exchange(token: string): Promise<boolean> {
    let answer: IamAnswer | null = null;
    try {
      answer = await this.client.ask(iamApi.auth.refresh, { refreshToken: token }, this.headers());
    } catch {
      // Out of reach: asked again below.
    }
    if (this.#session?.refresh_token !== token) return false;
    if (answer && !answer.ok && endsSession(answer.status, answer.body)) {
      // The token may have been refused because another tab had just used it.
      await storageArrival();
      await this.#reloadFromStorage();
      if (this.#session?.refresh_token !== token) return this.#session !== null;
      await this.setSession(null, "SIGNED_OUT");
      return false;
    }
    const session = answer?.ok && sessionFromAnswer(answer.body, this.#session.user);
    if (!session) {
      const retryAfter = answer?.headers.get("Retry-After") ?? null;
      this.#refreshRetryAt = Date.now() + retryWaitMs(this.#refreshFailures++, retryAfter);
      this.#scheduleRefresh();
      return false;
    }
    await this.setSession(session, "TOKEN_REFRESHED");
    return true;
  }

  async #fetchUser(accessToken: string): Promise<IamUser> {
    const { errors } = iamApi.auth.currentUser;
    const headers = { ...this.headers(), Authorization: `Bearer ${accessToken}` };
    const answer = await this.client.ask(iamApi.auth.currentUser, undefined, headers);
    if (!answer.ok) throw iamErrorFromResponse(errors, answer.status, answer.body);
    const user = userFromAnswer(answer.body);
    if (user) return user;
    const message = "user missing in /v1/users/me response";
    throw new IamAuthError(message, "invalid_response", answer.status);
  }

  /** Adds who is asking, and repeats a request once when new tokens may help it. */
  async #send(request: IamRequest): Promise<Response> {
    const { headers } = request;
    // A refresh runs only after this, so it doesn't wait for itself.
    await this.ready;
    for (const [name, value] of Object.entries(clientHeaders(this.options))) {
      if (!headers.has(name)) headers.set(name, value);
    }
    for (const [name, value] of Object.entries(this.#deviceHeaders())) headers.set(name, value);
    if (request.bearer && this.#session && !headers.has("Authorization")) {
      headers.set("Authorization", `Bearer ${this.#session.access_token}`);
    }
    const response = await sendRequest(request);
    const mayRepeat =
      response.status === 401 &&
      // The tokens of the session in place would bring a flow somebody else's user.
      !this.#acceptingFlow &&
      !headers.has("X-IAM-Retry") &&
      !request.url.includes(iamApi.auth.refresh.path) &&
      this.#session?.refresh_token;
    if (!mayRepeat || !(await this.refreshSingleFlight()) || !this.#session) return response;
    headers.set("Authorization", `Bearer ${this.#session.access_token}`);
    headers.set("X-IAM-Retry", "1");
    return sendRequest(request);
  }
}
