import { matchBrowserBars, showThemeOnRoot } from "./root-theme";
import { parseThemeChoice, resolveTheme, themeStorageKey } from "./themes";

// Stands alone in the page's head and runs before its first paint.
let stored: string | null = null;
try {
  stored = localStorage.getItem(themeStorageKey);
} catch {
  // Without storage nothing was chosen.
}
const systemIsDark = matchMedia("(prefers-color-scheme: dark)").matches;
showThemeOnRoot(resolveTheme(parseThemeChoice(stored), systemIsDark));
matchBrowserBars();
