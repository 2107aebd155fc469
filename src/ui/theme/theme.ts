import "./base.css";
import { PersistedValue } from "@/lib/store/persisted-value";
import { ValueStore } from "@/lib/store/value-store";
import { isThemeName, resolveTheme, THEMES, type ThemeChoice, type ThemeName } from "./themes";
import { syncTitleBarOverlay } from "./title-bar-overlay";

/** The user's choice of colours; follows the other tabs. */
export const themeChoice = new PersistedValue<ThemeChoice>("ulmera-theme", {
  parse: (text) => {
    if (text === "dark") return "ocean"; // the name that Ocean once had
    return text === "system" || isThemeName(text) ? text : "ulmera";
  },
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
  const root = document.documentElement;
  const resume = suppressTransitions();
  root.classList.remove(...Object.values(THEMES).map((theme) => theme.className));
  root.classList.add(THEMES[name].className);
  root.toggleAttribute("data-dark", THEMES[name].dark);
  resume();
  cancelAnimationFrame(colourFrame);
  colourFrame = requestAnimationFrame(() => {
    const colour = getComputedStyle(root).getPropertyValue("--secondary").trim();
    const meta = document.querySelector('meta[name="theme-color"]');
    if (colour && meta) meta.setAttribute("content", `hsl(${colour})`);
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
