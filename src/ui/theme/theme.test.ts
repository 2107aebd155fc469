// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import { hslToHex } from "./title-bar-overlay";

const root = document.documentElement;

// The theme modules read storage as they load and keep the value, so each test needs fresh modules
// as well as empty storage.
afterEach(() => {
  vi.resetModules();
  localStorage.clear();
  root.removeAttribute("data-dark");
  root.className = "";
});

/** The page as it starts with what an earlier visit stored. */
async function startWith(stored: string | null, prefersDark = false) {
  if (stored) localStorage.setItem("ulmera-theme", stored);
  // Must stand before the import, because the module queries the system's colours while loading.
  // It is an EventTarget since installTheme listens for changes on it.
  vi.stubGlobal("matchMedia", () => Object.assign(new EventTarget(), { matches: prefersDark }));
  const { installTheme } = await import("./theme");
  installTheme();
  return [root.className, root.hasAttribute("data-dark"), localStorage.getItem("ulmera-theme")];
}

// The last column is what storage holds afterwards: installing writes the parsed choice back, so
// "dark" becomes "ocean" and an unknown name becomes "ulmera".
test.each([
  [null, false, "theme-ulmera", true, "ulmera"],
  ["dark", false, "dark", true, "ocean"],
  ["system", true, "theme-ultra-black", true, "system"],
  ["system", false, "theme-light", false, "system"],
  ["paper", true, "theme-paper", false, "paper"],
  ["no such theme", false, "theme-ulmera", true, "ulmera"],
])("stored %s on a dark system %s shows %s", async (stored, prefersDark, ...shown) => {
  expect(await startWith(stored, prefersDark)).toEqual(shown);
});

test("the browser's own colour follows the theme, after the last of several changes", async () => {
  const meta = document.createElement("meta");
  meta.name = "theme-color";
  meta.content = "before";
  document.head.append(meta);
  root.style.setProperty("--secondary", " 210 40% 50% ");
  await startWith(null);
  // The same module instance that startWith installed, as modules are reset only after a test.
  const { themeChoice } = await import("./theme");
  themeChoice.set("mint");
  // The colour waits for an animation frame, and each further change cancels the frame before it.
  expect(meta.content).toBe("before");
  // Requested after the theme's own frame, so the colour is written by the time this resolves.
  await new Promise(requestAnimationFrame);
  expect(meta.content).toBe("hsl(210 40% 50%)");
});

// Positive numbers are clamped to 0.85 and 1.3, while zero, negatives and non-numbers fall back to
// 1.
test.each([
  ["2", 1.3],
  ["0.5", 0.85],
  ["1.15", 1.15],
  ["0", 1],
  ["-1", 1],
  ["large", 1],
  [null, 1],
])("a stored text size of %s counts as %d", async (stored, scale) => {
  if (stored) localStorage.setItem("ulmera:text-scale", stored);
  const { textScaleStore } = await import("./text-scale");
  expect(textScaleStore.get()).toBe(scale);
  expect(root.style.getPropertyValue("--text-scale")).toBe(String(scale));
});

// For 210 40% 50% the spread is 0.2, so red is 0.5 − 0.2 = 0.3, or 77, which is 4d. A hue of −150
// is the same angle as 210, and percent signs are optional.
test.each([
  ["0 0% 100%", "#ffffff"],
  ["210 40% 50%", "#4d80b3"],
  ["-150 40 50", "#4d80b3"],
  ["blue", "#000000"],
])("the colour %s is %s", (text, hex) => {
  expect(hslToHex(text)).toBe(hex);
});
