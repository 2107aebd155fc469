import { afterAll, vi } from "vitest";

type HappyWindow = { happyDOM: { setViewport(size: { width: number; height: number }): void } };

/*
 * Test files follow one another in one process, which is much quicker than a new one for each. A file
 * loads our modules anew, whatever those before it did with theirs, and finds the world as it was.
 * Globals are safe to set by `vi.stubGlobal`.
 */
vi.resetModules();

afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
  if (typeof document === "undefined") return;
  (window as unknown as HappyWindow).happyDOM.setViewport({ width: 1024, height: 768 });
  document.body.replaceChildren();
  localStorage.clear();
  sessionStorage.clear();
});
