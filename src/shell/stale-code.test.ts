// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { takeCallResumeId } from "@/derived/calls/call-resume";
import { setCallConnecting, setCallSession } from "@/derived/calls/call-session";
import { loadForCall } from "@/derived/calls/is-in-call";
import { ValueStore } from "@/lib/store/value-store";
import { noteUnsavedWork } from "@/lib/unsaved-work";
import { watchTyping } from "./reload-hold";
import { loadPart, recoverStaleChunk, watchStaleChunks } from "./stale-code";
import { makeCallSession } from "./testing/test-client";

/**
 * Stands in for `location.reload`. The page lives on after it, so a test can count reloads and go
 * on asking the same module.
 */
const reload = vi.fn();
/** How the service answers when it is asked for the page. */
const answer = vi.fn();
const call = makeCallSession();
/**
 * Unsaved work that a test can switch on and off. `afterEach` doesn't reset it, so whoever sets it
 * to true sets it back.
 */
const isEditing = new ValueStore(false);
noteUnsavedWork(() => isEditing.get());

/** All tests share one page. */
let now = 0;
// The module keeps `reloadingSinceMs` from test to test. Starting each test 1,000,000 ms after the
// start of the one before puts it far beyond the 15,000 ms in which a page counts as reloading;
// otherwise the next test would get "reload" without any timer being set.
beforeEach(() => {
  now += 1_000_000;
  vi.useFakeTimers({ now });
  vi.stubGlobal("location", { reload, pathname: "/" });
  vi.stubGlobal("fetch", answer);
  answer.mockResolvedValue({ ok: true });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  reload.mockClear();
  // Comes after the stubs are gone, so that it empties the real storage and the mark of the last
  // reload with it.
  sessionStorage.clear();
  setCallSession(null);
});

test("stale code reloads the page, and not again within a minute", async () => {
  // Several parts are missed at once.
  const actions = await Promise.all([recoverStaleChunk(), recoverStaleChunk()]);
  expect(actions).toEqual(["reload", "reload"]);
  // The mark is 59,999 ms old here, one less than `leastBetweenReloadsMs`. One more makes it
  // 60,000, which no longer counts as recent.
  vi.advanceTimersByTime(59_999);
  expect(await recoverStaleChunk()).toBe("ignore");
  vi.advanceTimersByTime(1);
  expect(await recoverStaleChunk()).toBe("reload");
  await vi.advanceTimersByTimeAsync(800);
  // One for the pair and one for the last call: the second of the pair found the page already
  // reloading and set no timer of its own.
  expect(reload).toHaveBeenCalledTimes(2);
});

test.each([
  ["a call", () => setCallSession(call), () => setCallSession(null)],
  ["what somebody has begun", () => isEditing.set(true), () => isEditing.set(false)],
])("%s goes on with the old code, and the page reloads after it", async (_, begin, end) => {
  begin();
  expect(await recoverStaleChunk()).toBe("notify");
  // The second call finds `isWaiting` set and adds no other waiter, which is why a single reload
  // follows at the end.
  expect(await recoverStaleChunk()).toBe("notify");
  await vi.runAllTimersAsync();
  expect(reload).not.toHaveBeenCalled();
  end();
  await vi.runAllTimersAsync();
  expect(reload).toHaveBeenCalledTimes(1);
});

test.each([
  ["can't be reached", () => answer.mockRejectedValue(new TypeError("Failed to fetch"))],
  ["is out of order", () => answer.mockResolvedValue({ ok: false })],
  ["is out of reach by the browser's word", () => vi.stubGlobal("navigator", { onLine: false })],
])("a page whose service %s isn't thrown away", async (_, breakLine) => {
  breakLine();
  // The answer comes before anything is marked or timed, so nothing may follow later either.
  expect(await recoverStaleChunk()).toBe("ignore");
  await vi.runAllTimersAsync();
  expect(reload).not.toHaveBeenCalled();
});

test("a page that can't remember its reload doesn't reload", async () => {
  // `getItem` finds no earlier reload, so the decision itself is "reload". Only the mark that
  // can't be written turns it into "ignore", before the timer is set.
  vi.stubGlobal("sessionStorage", {
    getItem: () => null,
    setItem: () => {
      throw new Error("no storage");
    },
    clear: () => {},
  });
  expect(await recoverStaleChunk()).toBe("ignore");
  vi.runAllTimers();
  expect(reload).not.toHaveBeenCalled();
});

/** As the browser tells it: a file that failed once fails for as long as the page lives. */
function failingLoad(file: string) {
  return vi.fn(async (): Promise<string> => {
    const error = new Error(
      `Failed to fetch dynamically imported module: http://ulmera.test/${file}`,
    );
    // Goes out before the throw and carries the same error object: `isLoadFailure` knows errors by
    // identity, and any other one would be thrown on untouched.
    window.dispatchEvent(Object.assign(new Event("vite:preloadError"), { payload: error }));
    throw error;
  });
}
/** The service answers for the page, and for these files. */
const serve = (...files: string[]) =>
  answer.mockImplementation(async (address) => ({
    ok: ["/", ...files.map((file) => `http://ulmera.test/${file}`)].includes(address),
  }));

test.each([
  ["was replaced", [], "updateReloadAfterCall", "updateReloadAfterWork"],
  ["was out of reach", ["Info-1.js"], "partAfterCall", "partAfterReload"],
])("a part whose file %s says when it can be had", async (_, files, afterCall, afterWork) => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  watchStaleChunks();
  const load = failingLoad("Info-1.js");
  // Each step has to end in a refusal. If the page decided to reload, the promise would stay open
  // and the `await` would hang.
  const reason = () => loadPart(load).catch(({ text, remedy }) => [text, remedy]);
  answer.mockResolvedValue({ ok: false });
  expect(await reason()).toEqual(["ulmera.errors.network", "retry"]);
  serve(...files);
  setCallSession(call);
  expect(await reason()).toEqual([`ulmera.app.${afterCall}`, null]);
  setCallSession(null);
  isEditing.set(true);
  expect(await reason()).toEqual([`ulmera.app.${afterWork}`, "reload"]);
  isEditing.set(false);
  await vi.runAllTimersAsync();
  expect(reload).toHaveBeenCalledTimes(1);
});

test("a call whose own code was replaced begins anew with the page, once the user is let in", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  watchStaleChunks();
  serve();
  setCallConnecting(true);
  const isOut = vi.fn();
  loadPart(() => loadForCall(failingLoad("live-room-1.js"))).then(isOut, isOut);
  // Longer than the 800 ms between the decision and the reload, so one decided on while the call
  // connects would show here.
  await vi.advanceTimersByTimeAsync(5000);
  expect(reload).not.toHaveBeenCalled();
  setCallSession(call);
  await vi.runAllTimersAsync();
  expect(reload).toHaveBeenCalledTimes(1);
  // `isOut` stands for both outcomes: without a call to it the part has neither come nor failed,
  // and whoever waits sees no error before the reload.
  expect([isOut.mock.calls, takeCallResumeId()]).toEqual([[], call.callId]);
});

test("a part that was missed while the line came and went can be tried again", async () => {
  watchStaleChunks();
  // The good answer gets `recoverPart` past its first look at the line. After that the question
  // for the file fails too, which would pass for a replaced file if the line weren't looked at
  // again.
  answer.mockResolvedValueOnce({ ok: true }).mockRejectedValue(new TypeError("Failed to fetch"));
  const { text, remedy } = await loadPart(failingLoad("Calendar-1.js")).catch((error) => error);
  expect([text, remedy]).toEqual(["ulmera.errors.network", "retry"]);
});

test("a part that comes with the second try needs no reload", async () => {
  watchStaleChunks();
  serve("Info-1.js");
  const load = failingLoad("Info-1.js");
  // Fails once and then succeeds, so `recoverPart` returns from its own try and never comes to ask
  // about a reload.
  load.mockImplementationOnce(failingLoad("Info-1.js")).mockResolvedValue("the part");
  expect(await loadPart(load)).toBe("the part");
  await vi.runAllTimersAsync();
  expect(reload).not.toHaveBeenCalled();
});

test("a part comes where the browser remembers its failure until the file is fetched anew", async () => {
  watchStaleChunks();
  const file = "http://ulmera.test/button-1.js";
  const link = Object.assign(document.createElement("link"), { href: file });
  // An "error" event of a link doesn't bubble. The window hears it only while capturing, and only
  // if the link is in the document.
  document.head.append(link);
  const isFetched = () =>
    answer.mock.calls.some(([url, how]) => url === file && how.cache === "reload");
  const load = async () => {
    if (isFetched()) return "the part";
    link.dispatchEvent(new Event("error"));
    return failingLoad("Info-1.js")();
  };
  // `fetchAnew` reads the whole body before it takes the file off `deadFiles`. A bare `{ ok: true
  // }` has no `arrayBuffer`, and the file would stay there for later tests.
  answer.mockImplementation(async () => new Response());
  expect(await loadPart(load)).toBe("the part");
  await vi.runAllTimersAsync();
  expect(reload).not.toHaveBeenCalled();
});

/** A page that has just begun, and what becomes of a part in it. */
async function beginAnew() {
  // The next import runs the module afresh: `foundGone` and `reloadingSinceMs` start empty, and
  // `begunAnewFor` is read from what the page before has written.
  vi.resetModules();
  const page = await import("./stale-code");
  page.watchStaleChunks();
  return async (load: () => Promise<string>) => {
    let text = "on its way";
    void page.loadPart(load).catch((error) => {
      text = error.text;
    });
    // Outlasts the 60,000 ms between reloads, so a refusal on the next page comes from the
    // remembered parts and not from a recent mark. "on its way" means that the promise is still
    // open, as it is once a reload was decided on.
    await vi.advanceTimersByTimeAsync(120_000);
    return text;
  };
}

test("a page never begins anew twice for the same part, however long it takes", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  serve("Info-1.js", "List-1.js");
  // The source text of the function is the name under which a part is remembered, so each arrow
  // spells out its own file.
  const [info, list] = [async () => failingLoad("Info-1.js")(), () => failingLoad("List-1.js")()];
  expect(await (await beginAnew())(info)).toBe("on its way");
  expect(await (await beginAnew())(list)).toBe("on its way");
  expect(reload).toHaveBeenCalledTimes(2);
  expect(await (await beginAnew())(info)).toBe("ulmera.app.partAfterReload");
  expect(reload).toHaveBeenCalledTimes(2);
});

test("a part whose file was gone comes with another page once the file is there again", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  serve();
  const info = () => failingLoad("Info-1.js")();
  expect(await (await beginAnew())(info)).toBe("on its way");
  // Kept for both tries, since only this page knows in `foundGone` that the file was missing. That
  // lets the second try reload, although the page before began anew for the same part.
  const open = await beginAnew();
  expect(await open(info)).toBe("ulmera.app.partAfterReload");
  expect(reload).toHaveBeenCalledTimes(1);
  serve("Info-1.js");
  expect(await open(info)).toBe("on its way");
  expect(reload).toHaveBeenCalledTimes(2);
});

test("nobody loses a letter: the page waits until they rest or go on to something else", async () => {
  watchTyping();
  const type = () => window.dispatchEvent(new Event("input"));
  type();
  // Typing doesn't change the decision. It holds up the reload itself, after the 800 ms.
  expect(await recoverStaleChunk()).toBe("reload");
  for (let i = 0; i < 5; i++) {
    await vi.advanceTimersByTimeAsync(3000);
    type();
  }
  expect(reload).not.toHaveBeenCalled();
  // The last letter has only just been typed, and pauses of 3000 ms weren't rest enough. So it is
  // the lost focus that lets the page go within 600 ms.
  window.dispatchEvent(new Event("focusout"));
  await vi.advanceTimersByTimeAsync(600);
  expect(reload).toHaveBeenCalledTimes(1);
});
