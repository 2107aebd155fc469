// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";

afterEach(cleanup);

// Module state outlives cleanup, so the steps build on each other and their order matters.
test("on Linux the user chooses who draws the title bar, as soon as the host answers", async () => {
  const asked: unknown[] = [];
  // Taken one per call: the first read fails, the second says false, the first save succeeds and
  // the second save fails.
  const answers = [new Error("busy"), { linuxNativeFrame: false }, null, new Error("disk full")];
  const invoke = async (channel: string, data: unknown) => {
    asked.push([channel, data]);
    const answer = answers.shift();
    if (answer instanceof Error) throw answer;
    return answer;
  };
  vi.stubGlobal("desktopBridge", { isDesktop: true, platform: "linux", invoke });
  // Imported after the stub, so that modules which look at the bridge while loading find it.
  const { AppearanceSection } = await import("./AppearanceSection");
  // Looks the switch up afresh each time, since the second open renders a new one.
  const state = () => {
    const frame = screen.getByRole<HTMLButtonElement>("switch", {
      name: /Native window title bar/,
    });
    return {
      isOn: frame.getAttribute("aria-checked") === "true",
      isOff: frame.disabled,
      press: () => act(async () => fireEvent.click(frame)),
    };
  };
  const open = () => act(async () => render(<AppearanceSection />));
  await open();
  // The failed read left the store at null, hence on but disabled.
  expect(state()).toMatchObject({ isOn: true, isOff: true });
  cleanup();
  await open();
  expect(state()).toMatchObject({ isOn: false, isOff: false });
  await state().press();
  expect(state().isOn).toBe(true);
  expect(asked.at(-1)).toEqual(["set_window_frame_prefs", { linuxNativeFrame: true }]);
  await state().press();
  // Not saved: the window still has the system's title bar.
  expect(state().isOn).toBe(true);
});
