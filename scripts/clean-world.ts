import { afterAll, vi } from "vitest";

type HappyWindow = {
  happyDOM: {
    setURL(address: string): void;
    setViewport(size: { width: number; height: number }): void;
  };
};

/*
 * Test files follow one another in one process, which is much quicker than a new one for each. A file
 * loads our modules anew, whatever those before it did with theirs, and finds the world as it was.
 * Globals are safe to set by `vi.stubGlobal`.
 */
vi.resetModules();

/**
 * What modules listen to for as long as the page lives ends with their file: an earlier copy of the
 * steps back would close the dialogs of the next one, which it doesn't know.
 */
const listening = new AbortController();
for (const target of typeof document === "undefined" ? [] : [window, document]) {
  const listen = target.addEventListener;
  target.addEventListener = (...[type, listener, options]: Parameters<typeof listen>) => {
    listen.call(target, type, listener, options);
    // React stays, and listens to this one only once.
    if (type === "selectionchange") return;
    const forget = () => target.removeEventListener(type, listener, options);
    listening.signal.addEventListener("abort", forget, { once: true });
  };
  listening.signal.addEventListener("abort", () => {
    target.addEventListener = listen;
  });
}

/** Only what never comes takes that long: a busy machine is slow, not wrong. */
const patienceMs = 30_000;
const { waitFor } = vi;
vi.waitFor = (check, options: { interval?: number } = {}) =>
  waitFor(check, { timeout: patienceMs, ...options });
if (typeof document !== "undefined") {
  const { configure } = await import("@testing-library/react");
  configure({ asyncUtilTimeout: patienceMs });
}

const address = globalThis.location?.href ?? "";

afterAll(() => {
  listening.abort();
  vi.waitFor = waitFor;
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
  if (typeof document === "undefined") return;
  const { happyDOM } = window as unknown as HappyWindow;
  happyDOM.setViewport({ width: 1024, height: 768 });
  happyDOM.setURL(address);
  history.replaceState(null, "");
  document.body.replaceChildren();
  localStorage.clear();
  sessionStorage.clear();
});
