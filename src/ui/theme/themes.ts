import type { KeyTail } from "@/i18n/keys";

type ThemeRow = {
  /** The name of the theme's text. */
  label: KeyTail<"ulmera.settings.appearance.theme.names.">;
  /** The class that shows the theme inside any element. */
  className: string;
  dark: boolean;
};

/** Every theme, in the order of the pickers. */
export const THEMES = {
  "ultra-black": { label: "ultraBlack", className: "theme-ultra-black", dark: true },
  ulmera: { label: "ulmera", className: "theme-ulmera", dark: true },
  // The one theme whose class has no prefix.
  ocean: { label: "ocean", className: "dark", dark: true },
  night: { label: "night", className: "theme-night", dark: true },
  "tokyo-night": { label: "tokyoNight", className: "theme-tokyo-night", dark: true },
  pink: { label: "pink", className: "theme-pink", dark: true },
  klukva: { label: "klukva", className: "theme-klukva", dark: true },
  mint: { label: "mint", className: "theme-mint", dark: true },
  light: { label: "light", className: "theme-light", dark: false },
  paper: { label: "paper", className: "theme-paper", dark: false },
  dawn: { label: "dawn", className: "theme-dawn", dark: false },
  "solarized-light": { label: "solarized", className: "theme-solarized-light", dark: false },
} as const satisfies Record<string, ThemeRow>;

export type ThemeName = keyof typeof THEMES;
export type ThemeChoice = ThemeName | "system";

export const themeNames = Object.keys(THEMES) as ThemeName[];

export const isThemeName = (text: string | null): text is ThemeName =>
  text !== null && Object.hasOwn(THEMES, text);

/** The theme that a choice shows on a system that prefers dark or light colours. */
export function resolveTheme(choice: ThemeChoice, systemIsDark: boolean): ThemeName {
  if (choice !== "system") return choice;
  return systemIsDark ? "ultra-black" : "light";
}

export const themeStorageKey = "ulmera-theme";

/** The choice that a stored text stands for. */
export function parseThemeChoice(text: string | null): ThemeChoice {
  if (text === "dark") return "ocean"; // the name that Ocean once had
  return text === "system" || isThemeName(text) ? text : "ulmera";
}
