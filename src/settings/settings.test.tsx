// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { useValue } from "@/lib/store/hooks";
import { introduce } from "@/shell/brings";
import {
  isSettingsOpenAtom,
  navigationState,
  setSettingsOpen,
  settingsCategoryAtom,
} from "@/shell/navigation/navigation-state";
import { uiSounds, uiSoundVolume } from "@/shell/ui-sounds";
import { resolvedTheme, themeChoice } from "@/ui/theme/theme";
import { SettingsShell } from "@/widgets/settings-shell/SettingsShell";
import { AppSettingsDialog } from "./AppSettingsDialog";
import { brings } from "./appearance/brings";
import { ThemePicker } from "./appearance/ThemePicker";
import { UiSoundVolumeSetting } from "./appearance/UiSoundVolumeSetting";

// Whether the settings are open is kept in a store outside React, so unmounting alone would leave
// them open for the next test.
afterEach(() => {
  cleanup();
  setSettingsOpen(false);
});

const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));
const heading = () => screen.getAllByRole("heading", { level: 2 }).at(-1)?.textContent;

/**
 * Feeds the dialog from the navigation stores, so that what a test sets there, or the dialog
 * reports through onOpenChange, comes back as props.
 */
function Settings() {
  return (
    <AppSettingsDialog
      open={useValue(isSettingsOpenAtom)}
      onOpenChange={setSettingsOpen}
      initialCategory={useValue(settingsCategoryAtom)}
    />
  );
}

test("the settings open where they were closed, or where somebody sends the user", async () => {
  introduce(brings);
  // Its code is there when it is asked for, however busy the machine is.
  await import("./appearance/AppearanceSection");
  render(<Settings />);
  // Without a category the one chosen last stays. That is why the second opening below shows "Sign
  // Out" again, after the dialog was closed on it.
  const open = (category?: string) => act(() => setSettingsOpen(true, category));
  open();
  expect(heading()).toBe("Appearance");
  press("Sign Out");
  expect(navigationState.get().settingsCategory).toBe("logout");
  act(() => setSettingsOpen(false));
  open();
  expect(heading()).toBe("Sign Out");
  press("Cancel");
  expect(heading()).toBe("Appearance");

  // The name comes from the address, so it may be anything.
  open("constructor");
  // Plain objects inherit a member called "constructor", so a careless lookup by name would find
  // something. An unknown category has to give an empty heading and no page, with the navigation
  // still usable.
  expect(heading()).toBe("");
  expect(screen.queryByText("Theme")).toBeNull();
  press("Appearance");
  expect(await screen.findByText("Theme")).toBeTruthy();
});

test("entries tell how much waits there, and those to come can't be chosen", () => {
  const choose = vi.fn();
  const items = [
    { id: "requests", label: "Requests", badge: 100 },
    { id: "roles", label: "Roles", badge: 0 },
    { id: "bots", label: "Bots", badge: 5, comingSoon: true },
  ];
  render(
    <SettingsShell
      open
      onOpenChange={() => {}}
      title="Chat"
      groups={[{ id: "all", items }]}
      activeId="roles"
      onSelectId={choose}
    >
      The page
    </SettingsShell>,
  );
  const entries = document.querySelectorAll("nav button");
  // A count of 100 is cut to "99+", a count of 0 shows nothing, and the 5 of an entry to come is
  // held back. "Soon" is on the screen but missing from these texts, so it stands outside the
  // button.
  expect([...entries].map(({ textContent }) => textContent)).toEqual([
    "Requests99+",
    "Roles",
    "Bots",
  ]);
  expect(screen.getByText("Soon")).toBeTruthy();
  press("Bots");
  expect(choose).not.toHaveBeenCalled();
});

// Switching off the system's theme twice gives two results: first "light", the resolved theme set
// here, as nothing was picked yet, then "mint", which was picked in between.
test("what was chosen last comes back when the system's taste is switched off", () => {
  themeChoice.set("system");
  resolvedTheme.set("light");
  render(<ThemePicker />);
  const followSystem = () => fireEvent.click(screen.getByRole("switch", { name: "Match system" }));
  expect(screen.queryByRole("radio", { checked: true })).toBeNull();
  followSystem();
  expect(themeChoice.get()).toBe("light");
  fireEvent.click(screen.getByRole("radio", { name: "Mint" }));
  followSystem();
  expect(themeChoice.get()).toBe("system");
  followSystem();
  expect(themeChoice.get()).toBe("mint");
});

test("a new volume is heard at that volume", () => {
  uiSoundVolume.set(0.5);
  const heard: [number | undefined, number][] = [];
  vi.spyOn(uiSounds.messageSent, "play").mockImplementation((volume) => {
    heard.push([volume, uiSoundVolume.get()]);
  });
  render(<UiSoundVolumeSetting />);
  fireEvent.keyDown(screen.getByRole("slider"), { key: "ArrowRight" });
  // The second number is what the store held when the sound played. One key press moves it from
  // 0.5 to 0.55, so 0.55 proves that the step was stored before the sound; 0.5 there would mean it
  // was heard at the old volume.
  expect(heard).toEqual([[0.5, 0.55]]);
  expect(screen.getByText("55%")).toBeTruthy();
});
