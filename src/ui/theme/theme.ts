import "./base.css";
import { PersistedValue } from "@/lib/store/persisted-value";
import { ValueStore } from "@/lib/store/value-store";
import { matchBrowserBars, showThemeOnRoot } from "./root-theme";
import {
  parseThemeChoice,
  resolveTheme,
  type ThemeChoice,
  type ThemeName,
  themeStorageKey,
} from "./themes";
import { syncTitleBarOverlay } from "./title-bar-overlay";

/** The user's choice of colours; follows the other tabs. */
export const themeChoice = new PersistedValue<ThemeChoice>(themeStorageKey, {
  parse: parseThemeChoice,
  format: String,
});

const darkSystem =
  typeof matchMedia === "function" ? matchMedia("(prefers-color-scheme: dark)") : undefined;

const currentTheme = () => resolveTheme(themeChoice.get(), darkSystem?.matches ?? true);

/** The theme on screen. */
export const resolvedTheme = new ValueStore<ThemeName>(currentTheme());

/** Shows the chosen theme on the root element, now and after every change. */
export function installTheme(): void {
  // Writes the migrated choice back, so that it reads the same everywhere.
  themeChoice.set(themeChoice.get());
  const update = () => resolvedTheme.set(currentTheme());
  themeChoice.listen(update);
  darkSystem?.addEventListener("change", update);
  resolvedTheme.subscribe(showTheme);
}

let colourFrame = 0;

function showTheme(name: ThemeName): void {
  const resume = suppressTransitions();
  showThemeOnRoot(name);
  resume();
  cancelAnimationFrame(colourFrame);
  colourFrame = requestAnimationFrame(() => {
    matchBrowserBars();
    syncTitleBarOverlay();
  });
}

/** Colours change at once, not each at its own speed. Returns the function that ends it. */
function suppressTransitions(): () => void {
  const style = document.createElement("style");
  style.textContent = "*, *::before, *::after { transition: none !important }";
  document.head.append(style);
  return () => {
    // Reading a style makes the browser apply the new colours while the rule still holds.
    void getComputedStyle(document.body).color;
    setTimeout(() => style.remove(), 1);
  };
}
