import { THEMES, type ThemeName } from "./themes";

/** Gives the page the colours of a theme. */
export function showThemeOnRoot(name: ThemeName): void {
  const root = document.documentElement;
  root.classList.remove(...Object.values(THEMES).map((theme) => theme.className));
  root.classList.add(THEMES[name].className);
  root.toggleAttribute("data-dark", THEMES[name].dark);
}

/** Gives the bars of a phone's browser the colour of the theme on screen. */
export function matchBrowserBars(): void {
  const colour = getComputedStyle(document.documentElement).getPropertyValue("--secondary").trim();
  const meta = document.querySelector('meta[name="theme-color"]');
  if (colour && meta) meta.setAttribute("content", `hsl(${colour})`);
}
