// @vitest-environment happy-dom
import { toast } from "sonner";
import { afterEach, beforeEach, expect, test, vi } from "vitest";

/** What the host answers, by channel. */
const answers: Record<string, unknown> = {};
const invoke = vi.hoisted(() => vi.fn());
// Hoisted above the imports, so the bridge exists before a module that looks for it is loaded.
vi.hoisted(() => {
  const bridge = { isDesktop: true, platform: "win32", frameless: true, invoke, on: () => {} };
  vi.stubGlobal("desktopBridge", bridge);
});
const set = vi.hoisted(() => vi.fn());
const upload = vi.hoisted(() => vi.fn(async (_input: object) => ({})));
vi.mock("@/client/current-client", () => ({
  ulmeraOrNull: () => ({ activity: { set, setApplicationIcon: vi.fn() }, media: { upload } }),
}));

const { runningGames, startGamesWatcher } = await import("./games");
const { patchUpdateMock, playUpdateMock } = await import("./update-mock");
const { checkVersionChangeOnce, isUpdateStripVisible, receiveUpdateState, updaterState } =
  await import("./updates");

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
  invoke.mockImplementation(async (channel: string) => answers[channel]);
  set.mockResolvedValue({ needsIcon: [] });
});
afterEach(() => void vi.useRealTimers());

test("games are told at once when they change, else every 15 seconds; icons when asked for", async () => {
  const game = { name: "Harbour", iconBase64: "AAAA", startTime: 100 };
  const full = { ...game, name: "Stars", startTime: 50, isForegroundFullscreen: true };
  // The last entry lacks an icon and a start time, so it is filtered out. Stars started earlier
  // than Harbour but comes first, because it fills the screen.
  answers.get_running_games = [game, full, { name: "no time" }];
  startGamesWatcher();
  await vi.dynamicImportSettled();
  // The list is polled 14 times more in this span, yet pushed once, as the games stay the same. At
  // 16 seconds the repeat after 15 has gone out too.
  await vi.advanceTimersByTimeAsync(14_000);
  expect(runningGames.get().map(({ name }) => name)).toEqual(["Stars", "Harbour"]);
  expect(set).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(2000);
  expect(set).toHaveBeenCalledTimes(2);
  set.mockResolvedValue({ needsIcon: ["Harbour"] });
  answers.get_running_games = [game];
  // The next poll finds one game fewer, which is a change and is pushed without waiting for the 15
  // seconds. This time the answer asks for Harbour's icon, so it is uploaded.
  await vi.advanceTimersByTimeAsync(1000);
  expect(set).toHaveBeenCalledTimes(3);
  expect(upload.mock.lastCall?.[0]).toMatchObject({ mime: "image/png", fileName: "Harbour.png" });
});

test("a version that is ready is told once, and the strip needs a version", () => {
  const before = toast.getToasts().length;
  // "downloaded" comes twice with the same version, but only the first may raise a toast.
  for (const phase of ["downloading", "downloaded", "error", "downloaded"] as const) {
    receiveUpdateState({ phase, version: "2.0.0" });
  }
  expect(toast.getToasts().length - before).toBe(1);
  const states = [{ phase: "error" }, { phase: "idle", version: "2" }, updaterState.get()] as const;
  expect(states.map(isUpdateStripVisible)).toEqual([false, false, true]);
});

test("notes from before the restart are shown only with the version that they tell of", () => {
  localStorage.setItem("ulmera:app-version:last-run", "0.0.1");
  // The notes tell of 0.0.2, which isn't the version running here, so the toast has no action to
  // show them. They are removed all the same, and the second check stays silent.
  localStorage.setItem("ulmera:update:pending", JSON.stringify({ version: "0.0.2", notes: "New" }));
  const success = vi.spyOn(toast, "success").mockReturnValue("");
  checkVersionChangeOnce();
  checkVersionChangeOnce();
  expect(success).toHaveBeenCalledTimes(1);
  expect(success.mock.lastCall?.[1]?.action).toBeUndefined();
  expect(localStorage.getItem("ulmera:update:pending")).toBeNull();
});

test("the played update counts up and is ready", () => {
  playUpdateMock();
  patchUpdateMock({ enabled: true, phase: "downloading" });
  // Each step of 250 ms adds 5 percent: 19 steps make 95, and the twentieth completes the
  // download.
  vi.advanceTimersByTime(19 * 250);
  expect(updaterState.get()).toMatchObject({ phase: "downloading", percent: 95 });
  vi.advanceTimersByTime(250);
  expect(updaterState.get()).toMatchObject({ phase: "downloaded", version: "9.9.9" });
  patchUpdateMock({ enabled: false });
  expect(updaterState.get()).toEqual({ phase: "idle" });
});
