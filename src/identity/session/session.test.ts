/*
 * Runs the auth client against fakes of the service, the storage, the channel between tabs and the
 * locks, so that several tabs live in one process on a fake clock. A test mostly puts a record on
 * the shared disk, opens tabs, lets time pass and then looks at the events they heard, the
 * service's counts and the text on the disk. A tab copies the disk when it is made, so store() has
 * to come before openTab().
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { dayMs } from "@/lib/durations";
import type { KeyValueStorage } from "../storage";
import { IamAuthClient } from "./iam-auth-client";
import type { IamClientOptions } from "./session-keeper";
import type { SessionRecord } from "./session-record";

const user = { id: "u1", kind: "human", status: "active" };

/** Rotates refresh tokens as strictly as the real service may: each is good for one exchange. */
class FakeService {
  valid = "r0";
  lifetime = 900;
  /**
   * Numbers the pairs: the first call of tokens() gives a1 with r1, so the name in an event tells
   * which issue it came from.
   */
  issued = 0;
  refreshes: string[] = [];
  refused = 0;
  /**
   * Milliseconds. The token is compared after this wait, so of two overlapping requests with the
   * same one, the first to be judged spoils the other.
   */
  latency = 0;
  requests: { path: string; headers: Headers; body: unknown }[] = [];
  /** Answers instead of the service; undefined lets it answer. */
  instead: (path: string, headers: Headers) => Response | undefined = () => undefined;

  tokens() {
    this.issued++;
    this.valid = `r${this.issued}`;
    return {
      access_token: `a${this.issued}`,
      refresh_token: this.valid,
      token_type: "Bearer",
      expires_in: this.lifetime,
    };
  }

  fetch = async (path: string, init: { headers: Headers; body?: string }): Promise<Response> => {
    const headers = new Headers(init.headers);
    this.requests.push({ path, headers, body: init.body && JSON.parse(init.body) });
    const answer = this.instead(path, headers);
    if (answer) return answer;
    if (path === "/v1/users/me") return Response.json({ user });
    if (path !== "/v1/auth/token/refresh") return Response.json({});
    if (this.latency) await new Promise((resolve) => setTimeout(resolve, this.latency));
    const { refresh_token } = JSON.parse(init.body ?? "");
    this.refreshes.push(refresh_token);
    if (refresh_token === this.valid) return Response.json({ session: this.tokens() });
    this.refused++;
    return refusal(400, { code: "token_revoked" });
  };
}

const refusal = (status: number, error?: unknown, headers?: Record<string, string>) =>
  Response.json({ error }, { status, headers });

/**
 * Local storage as browsers have it: a tab reads its own writes at once, and those of other tabs only
 * after their messages and locks have come through.
 */
class TabStorage implements KeyValueStorage {
  static disk = new Map<string, string>();
  static tabs: TabStorage[] = [];
  static listeners: ((event: { key: string }) => void)[] = [];
  readonly #texts = new Map(TabStorage.disk);

  constructor() {
    TabStorage.tabs.push(this);
  }

  get(key: string) {
    return this.#texts.get(key) ?? null;
  }

  set(key: string, text: string) {
    this.#change(key, (texts) => texts.set(key, text));
  }

  remove(key: string) {
    this.#change(key, (texts) => texts.delete(key));
  }

  /**
   * The writer and the disk change at once, the other tabs 50 ms later, which is within the 200 ms
   * that storageArrival() waits.
   */
  #change(key: string, change: (texts: Map<string, string>) => void) {
    change(this.#texts);
    change(TabStorage.disk);
    setTimeout(() => {
      for (const other of TabStorage.tabs) if (other !== this) change(other.#texts);
      for (const listener of TabStorage.listeners) listener({ key });
    }, 50);
  }
}

class FakeChannel extends EventTarget {
  static open = new Set<FakeChannel>();

  constructor(readonly name: string) {
    super();
    FakeChannel.open.add(this);
  }

  postMessage() {
    for (const other of FakeChannel.open) {
      if (other === this || other.name !== this.name) continue;
      // A microtask runs long before the 50 ms of the storage are over, so the message comes ahead
      // of the text it announces.
      queueMicrotask(() => other.dispatchEvent(new Event("message")));
    }
  }
}

/**
 * One queue whatever the name: work starts when the work requested before it has settled. The tabs
 * of a test share one instance.
 */
class FakeLocks {
  last: Promise<unknown> = Promise.resolve();

  request(_name: string, _options: unknown, work: () => Promise<unknown>) {
    const run = this.last.then(work);
    // Keeps the queue going after a failure; otherwise later requests would be rejected without
    // running. The caller still gets the failure from `run`.
    this.last = run.catch(() => {});
    return run;
  }
}

let service: FakeService;

beforeEach(() => {
  // Microtasks stay real, so promises go on while the clock stands still. The start is a whole
  // second, which matters for Retry-After dates, as they carry no milliseconds.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"], now: 1_000_000_000_000 });
  // Puts spreadDelay() in the middle of its bounds, so that waits can be compared exactly.
  vi.spyOn(Math, "random").mockReturnValue(0.5);
  service = new FakeService();
  TabStorage.disk.clear();
  TabStorage.tabs = [];
  TabStorage.listeners = [];
  FakeChannel.open.clear();
  vi.stubGlobal("fetch", (url: string, init: never) => service.fetch(url, init));
  vi.stubGlobal("BroadcastChannel", FakeChannel);
  vi.stubGlobal("addEventListener", (_type: string, listener: never) =>
    TabStorage.listeners.push(listener),
  );
  vi.stubGlobal("navigator", { locks: new FakeLocks() });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/** A tab of the browser with everything its listeners heard. */
async function openTab(options: Partial<IamClientOptions> = {}) {
  const storage = new TabStorage();
  const auth = new IamAuthClient({ baseUrl: "", clientId: "web", storage, ...options });
  const heard: string[] = [];
  auth.onAuthStateChange((event, session) => {
    heard.push(session ? `${event} ${session.access_token}` : event);
  });
  // Lets the first event and a refresh that is already due happen, without moving the clock.
  await pass(0);
  return { auth, heard };
}

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
/** Lets a second pass, for what waits on other tabs. */
async function soon<T>(work: Promise<T>): Promise<T> {
  // Both at once: awaiting the work first would hang on timers that nobody advances.
  await Promise.all([work, pass(1000)]);
  return work;
}
const storedText = () => TabStorage.disk.get("iam.session") ?? null;

function store(record: Partial<SessionRecord> & Record<string, unknown> = {}) {
  const text = JSON.stringify({
    access_token: "a0",
    refresh_token: "r0",
    token_type: "Bearer",
    expires_at: Date.now() + 600_000,
    user,
    ...record,
  });
  TabStorage.disk.set("iam.session", text);
  return text;
}

// A refresh is due 30 s before the end: 600,000 - 30,000 = 570,000. A timer keeps its delay as a
// signed 32-bit number, about 24.8 days at most, and a longer one would fire at once, so the
// session of 40 days is refreshed when the longest timer ends.
test.each([
  ["10 minutes", 600_000, 570_000],
  ["20 days", 20 * dayMs, 20 * dayMs - 30_000],
  ["40 days, longer than a timer runs", 40 * dayMs, 2 ** 31 - 1],
  ["no time at all", -5000, 0],
])("a stored session that lives %s is refreshed in time", async (_, lives, due) => {
  store({ expires_at: Date.now() + lives });
  await openTab();
  if (due > 0) {
    await pass(due - 1);
    expect(service.refreshes).toEqual([]);
    await pass(1);
  }
  expect(service.refreshes).toEqual(["r0"]);
});

// With a lead of 30 s, tokens of 20 s would be due the moment they arrive. The bounds ask for a
// refresh about every 10 s instead, and for tokens of 1 s about one a second.
test.each([
  [20, 6],
  [1, 60],
])("tokens that live %i s are refreshed at a sane pace", async (lifetime, most) => {
  service.lifetime = lifetime;
  const tab = await openTab();
  await tab.auth.acceptFlowSession(service.tokens());
  await pass(60_000);
  expect(service.refreshes.length).toBeGreaterThanOrEqual(most - 1);
  expect(service.refreshes.length).toBeLessThanOrEqual(most);
  expect(service.refused).toBe(0);
});

test("failures are repeated after growing pauses, and nobody is asked meanwhile", async () => {
  store({ expires_at: Date.now() });
  const asked: number[] = [];
  service.instead = () => {
    asked.push(Date.now());
    return refusal(503);
  };
  const tab = await openTab();
  // The tries come at 0, 0.75, 2.25, 5.25, 11.25, 23.25, 45.75 and 68.25 s. Their pauses are three
  // quarters of 1, 2, 4, 8 and 16 s, and then of 30 s.
  await pass(70_000);
  const pauses = asked.slice(1).map((time, index) => time - Number(asked[index]));
  expect(pauses).toEqual([750, 1500, 3000, 6000, 12_000, 22_500, 22_500]);
  // Falls into the pause that lasts until 90.75 s, so it answers false and sends nothing; the next
  // 30 s take the clock past that pause.
  expect(await tab.auth.refreshSingleFlight()).toBe(false);
  expect(asked.length).toBe(8);
  service.instead = () => undefined;
  await pass(30_000);
  expect(tab.heard.at(-1)).toBe("TOKEN_REFRESHED a1");
});

test.each([
  ["seconds", () => "120"],
  ["a date", () => new Date(Date.now() + 120_000).toUTCString()],
])("a pause is as long as the service asks for in %s", async (_, header) => {
  store({ expires_at: Date.now() });
  service.instead = () => refusal(429, undefined, { "Retry-After": header() });
  await openTab();
  await pass(119_000);
  expect(service.requests.length).toBe(1);
  await pass(1000);
  expect(service.requests.length).toBe(2);
});

// A 401 ends the session whatever its code, and a 400 even without one; a 403 needs an ending
// code. Under 429 and 500 such a code changes nothing. The last row fails isTokenSet(), as its
// expires_in isn't a finite number.
test.each([
  ["400 without a word", "out", refusal(400)],
  ["401 with any code", "out", refusal(401, { code: "whatever" })],
  ["403 with a code as text", "out", refusal(403, "invalid_grant")],
  ["403 with a code in a record", "out", refusal(403, { code: "token_revoked" })],
  ["403 with another code", "in", refusal(403, { code: "forbidden" })],
  ["404 without a code", "in", refusal(404)],
  ["429 with an ending code", "in", refusal(429, { code: "invalid_grant" })],
  ["500", "in", refusal(500, { code: "invalid_grant" })],
  ["the page of a proxy", "in", new Response("<html>", { status: 200 })],
  ["tokens without a lifetime", "in", Response.json({ access_token: "a", token_type: "B" })],
])("a refresh answered with %s leaves the user signed %s", async (_, outcome, answer) => {
  store({ expires_at: Date.now() });
  let isFirst = true;
  service.instead = () => {
    const now = isFirst ? answer.clone() : undefined;
    isFirst = false;
    return now;
  };
  const tab = await openTab();
  // Shorter than the first pause of 750 ms, so the outcome is seen before the retry, which then
  // succeeds for a session that was kept.
  await pass(200);
  expect(tab.heard.includes("SIGNED_OUT")).toBe(outcome === "out");
  expect(storedText() === null).toBe(outcome === "out");
  await pass(2000);
  expect(tab.heard.includes("TOKEN_REFRESHED a1")).toBe(outcome === "in");
});

// The last row is a well-formed record that has run out and can't be renewed; the others fail
// isSessionRecord(). In both cases readNews() clears the storage.
test.each([
  ["an empty token type", { token_type: "" }],
  ["a date as text", { expires_at: "soon" }],
  ["a user without id", { user: {} }],
  ["a null for the refresh token", { refresh_token: null }],
  ["an end in the past and no refresh", { refresh_token: undefined, expires_at: 1 }],
])("a stored session with %s is not used", async (_, flaw) => {
  store(flaw as Partial<SessionRecord>);
  const tab = await openTab();
  expect([tab.heard, storedText()]).toEqual([["INITIAL_SESSION"], null]);
});

// JSON.parse() throws in readNews() before it gets to the write that removes an unusable record,
// so the text stays.
test("a stored value that is no JSON is left alone", async () => {
  TabStorage.disk.set("iam.session", "{half");
  const tab = await openTab();
  expect([tab.heard, storedText()]).toEqual([["INITIAL_SESSION"], "{half"]);
});

test("each listener gets the first event once, later than the code that adds it", async () => {
  store();
  const tab = await openTab();
  const late = vi.fn();
  const gone = vi.fn();
  tab.auth.onAuthStateChange(late);
  tab.auth.onAuthStateChange(gone).unsubscribe();
  expect(late).not.toHaveBeenCalled();
  await pass(0);
  expect(late.mock.calls.map(([event]) => event)).toEqual(["INITIAL_SESSION"]);
  expect(gone).not.toHaveBeenCalled();
});

test("tabs that are due in the same moment refresh once, and none is refused", async () => {
  service.lifetime = 40;
  service.latency = 100;
  const [first, second] = [await openTab(), await openTab()];
  await soon(first.auth.acceptFlowSession(service.tokens()));
  expect(second.heard).toEqual(["INITIAL_SESSION", "TOKEN_REFRESHED a1"]);
  await pass(120_000);
  // Tokens of 40 s are renewed about every 20 s, thus six times in 120 s although two tabs are
  // open. With the first pair, a1, that makes a7 the latest.
  expect([service.refreshes.length, service.refused]).toEqual([6, 0]);
  expect(second.heard.at(-1)).toBe(first.heard.at(-1));
  expect((await second.auth.getSession())?.access_token).toBe("a7");
});

test("a refused refresh token signs out every tab, once", async () => {
  store({ refresh_token: "revoked", expires_at: Date.now() + 31_000 });
  const tabs = [await openTab(), await openTab(), await openTab()];
  // The refresh is due after 1 s. The remaining 300 ms cover the 50 ms in which the removal
  // reaches the other tabs.
  await pass(1300);
  expect(service.refused).toBe(1);
  for (const { heard } of tabs) expect(heard).toEqual(["INITIAL_SESSION a0", "SIGNED_OUT"]);
});

test("a refusal that comes because another tab was faster doesn't sign out", async () => {
  vi.stubGlobal("navigator", {}); // an old browser, without locks
  // Both tabs send r0 after 1 s. At 1.1 s one gets a1 and the other is refused, and 50 ms later
  // the refused one can read the new session in its storage.
  service.latency = 100;
  store({ expires_at: Date.now() + 31_000 });
  const tabs = [await openTab(), await openTab()];
  await pass(1200);
  expect(service.refused).toBe(1);
  for (const { heard } of tabs) expect(heard).toEqual(["INITIAL_SESSION a0", "TOKEN_REFRESHED a1"]);
});

test("a session that couldn't be stored isn't replaced by the old one", async () => {
  store({ expires_at: Date.now() });
  // write() catches this and keeps the old text as the known one, so readNews() finds no news in
  // it. The second refresh, 870 s after the first, must send r1, not the r0 that is still on the
  // disk.
  vi.spyOn(TabStorage.prototype, "set").mockImplementation(() => {
    throw new Error("full");
  });
  const tab = await openTab();
  await pass(900_000);
  expect(service.refreshes).toEqual(["r0", "r1"]);
  expect(tab.heard).toEqual(["INITIAL_SESSION a0", "TOKEN_REFRESHED a1", "TOKEN_REFRESHED a2"]);
});

test("a request refused with 401 goes out once more, whole, with new tokens", async () => {
  store();
  TabStorage.disk.set("iam.device::web:live", "device-1");
  const tab = await openTab();
  // The first change takes 401 and 200, the second 401 and 401. With a refresh between the two
  // tries of each, that makes six requests.
  const codes = [401, 200, 401, 401];
  service.instead = (path) =>
    path === "/v1/auth/password" ? refusal(codes.shift() ?? 500, { code: "x" }) : undefined;
  const change = () =>
    soon(tab.auth.updatePassword({ currentPassword: "old", newPassword: "new" }));
  expect((await change()).error).toBeNull();
  const [before, , after] = service.requests;
  expect(after?.body).toEqual({ current_password: "old", new_password: "new" });
  const names = ["Authorization", "X-IAM-Retry", "X-Device-Token"];
  expect([before, after].map((sent) => names.map((name) => sent?.headers.get(name)))).toEqual([
    ["Bearer a0", null, "device-1"],
    ["Bearer a1", "1", "device-1"],
  ]);
  expect((await change()).error?.status).toBe(401);
  expect(service.requests.length).toBe(6);
});

test("a flow whose user can't be fetched leaves the earlier session alive", async () => {
  store({ expires_at: Date.now() + 40_000 });
  const tab = await openTab();
  let answer = (_: Response) => {};
  const slow = new Promise<Response>((resolve) => {
    answer = resolve;
  });
  // Holds back the first request, the one for the flow's user, and lets later ones through to the
  // service.
  service.instead = () => {
    service.instead = () => undefined;
    return slow as never;
  };
  const accepted = tab.auth.acceptFlowSession({ ...service.tokens(), refresh_token: "other" });
  await pass(15_000); // the refresh falls due meanwhile
  expect([tab.heard, service.refreshes]).toEqual([["INITIAL_SESSION a0"], []]);
  // tokens() made r1 the valid one when the flow got its pair, but the earlier session still holds
  // r0.
  service.valid = "r0";
  answer(refusal(401)); // must not be repeated with the tokens of the earlier session
  await expect(accepted).rejects.toMatchObject({ code: "request_failed", status: 401 });
  await pass(0);
  // The refresh that had to wait for the flow runs now. It gives a2, since a1 went to the flow.
  expect(tab.heard).toEqual(["INITIAL_SESSION a0", "TOKEN_REFRESHED a2"]);
});

test("a refresh of the earlier session doesn't lend its user to a flow", async () => {
  service.latency = 1000;
  store({ expires_at: Date.now() + 31_000 });
  const tab = await openTab();
  // The refresh was sent after 1 s and is answered at 2 s, so the flow starts in the middle of it.
  await pass(1500);
  service.instead = (_, headers) =>
    headers.get("Authorization") === "Bearer flow" ? refusal(401) : undefined;
  const tokens = { access_token: "flow", token_type: "Bearer", expires_in: 900 };
  const accepted = tab.auth.acceptFlowSession(tokens).catch(({ status }) => status);
  await pass(1500);
  expect(await accepted).toBe(401);
  expect(tab.heard.at(-1)).toBe("TOKEN_REFRESHED a1");
});

test("signing out ends the session in every tab although the service is out of reach", async () => {
  store();
  const tabs = [await openTab(), await openTab()];
  service.instead = () => {
    throw new TypeError("Failed to fetch");
  };
  const signedOut = tabs[0]?.auth.signOut();
  expect((await soon(Promise.resolve(signedOut)))?.error?.code).toBe("network_error");
  for (const { heard } of tabs) expect(heard).toEqual(["INITIAL_SESSION a0", "SIGNED_OUT"]);
  expect(storedText()).toBeNull();
});

test("a session ends when the service lists it among the revoked ones", async () => {
  // The default a0 has no payload to read, so this token gets one with a `sid`.
  const payload = Buffer.from(JSON.stringify({ sid: "s1" })).toString("base64url");
  store({ access_token: `head.${payload}.signature` });
  const tab = await openTab();
  await tab.auth.clearRevokedSecuritySession(["s2"]);
  expect(tab.heard).toHaveLength(1);
  await tab.auth.clearRevokedSecuritySession(["s2", "s1"]);
  expect(tab.heard[1]).toBe("SIGNED_OUT");
});
