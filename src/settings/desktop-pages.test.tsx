// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import type { ComponentType } from "react";
import { afterEach, expect, test, vi } from "vitest";

/** What the host answers; an error makes it fail once. */
const answers: Record<string, unknown> = {};
/**
 * Each request in the order it was made: the channel alone, or a pair with its data.
 */
const asked: unknown[] = [];
const invoke = async (channel: string, data: unknown) => {
  asked.push(data === undefined ? channel : [channel, data]);
  const answer = answers[channel];
  if (!(answer instanceof Error)) return answer;
  // Removed before the throw, so the same channel answers undefined next time unless a test sets
  // it again.
  delete answers[channel];
  throw answer;
};
// Static imports run before this line. The tests therefore import the pages dynamically, so that
// their modules already find the bridge when they load.
vi.stubGlobal("desktopBridge", { isDesktop: true, platform: "win32", invoke });

afterEach(() => {
  cleanup();
  // Emptied in place, because invoke keeps writing to this same array.
  asked.length = 0;
});

const show = (Page: ComponentType) => act(async () => render(<Page />));
const press = (role: string, name: RegExp) =>
  act(async () => fireEvent.click(screen.getByRole(role, { name })));

test("the start with the computer is as the system has taken it", async () => {
  const { AutostartSection } = await import("./autostart/AutostartSection");
  // Puts both facts about a switch into one string: "true" is on and usable, "false off" is
  // unchecked and disabled.
  const states = () =>
    screen
      .getAllByRole<HTMLButtonElement>("switch")
      .map((one) => `${one.getAttribute("aria-checked")}${one.disabled ? " off" : ""}`);
  // The first read fails, so nothing is known and neither switch may be used.
  answers.get_autostart_prefs = new Error("busy");
  await show(AutostartSection);
  expect(states()).toEqual(["false off", "false off"]);
  // The page is taken down and shown again, because the first one has already had its failed
  // answer.
  cleanup();
  answers.get_autostart_prefs = { autoStart: true, startMinimized: true };
  await show(AutostartSection);
  expect(states()).toEqual(["true", "true"]);

  // A refused change has to leave both switches as they were.
  answers.set_autostart_prefs = new Error("refused");
  await press("switch", /Launch at sign-in/);
  expect(states()).toEqual(["true", "true"]);
  answers.set_autostart_prefs = { autoStart: false, startMinimized: false };
  await press("switch", /Launch at sign-in/);
  // The second switch is disabled as soon as the first is off, as it has no meaning alone.
  expect(states()).toEqual(["false", "false off"]);
  // Turning off the first switch sends both values as false, although startMinimized was true
  // before.
  expect(asked.at(-1)).toEqual([
    "set_autostart_prefs",
    { autoStart: false, startMinimized: false },
  ]);
});

test("who chooses no folder for downloads keeps the one they have", async () => {
  const { DownloadsSection } = await import("./downloads/DownloadsSection");
  answers.get_download_dir = "/home/anna/Downloads";
  // Null is the host's answer when the user picks nothing; the old path must still be shown after
  // it.
  answers.choose_download_dir = null;
  await show(DownloadsSection);
  await press("button", /Change folder/);
  expect(screen.getByTitle("/home/anna/Downloads")).toBeTruthy();
  answers.choose_download_dir = "/data";
  await press("button", /Change folder/);
  expect(screen.getByTitle("/data")).toBeTruthy();
});

test("the page about the app tells how far an update is", async () => {
  const { UpdatesBlock } = await import("./about/UpdatesBlock");
  const { updaterState } = await import("@/shell/desktop/updates");
  await show(UpdatesBlock);
  const status = () => screen.getByRole("status").textContent;
  expect(status()).toBe("");
  await press("button", /Check for updates/);
  // The exact list also proves that showing the page asked the host for nothing by itself.
  expect([status(), asked]).toEqual(["Checking…", ["check_for_updates_native"]]);
  for (const [state, text] of [
    [{ phase: "downloading" }, "Downloading… 0%"],
    [{ phase: "installing", upToDate: true }, "Downloaded — installs on restart"],
    [{ phase: "idle", upToDate: true }, "You are on the latest version"],
  ] as const) {
    // The states are set directly, without a host. A download without a progress figure reads 0%,
    // and upToDate changes nothing while the phase is "installing".
    act(() => updaterState.set(state));
    expect(status()).toBe(text);
  }
});
