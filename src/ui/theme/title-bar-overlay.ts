import { clamp } from "@/lib/clamp";
import { isWindowsDesktop } from "@/lib/desktop";
import { invokeDesktop } from "@/telemetry/invoke-desktop";

/** "210 40% 50%" → "#4d80b3"; what can't be read counts as 0. */
export function hslToHex(text: string): string {
  const [hue = 0, saturation = 0, lightness = 0] = text
    .trim()
    .split(/\s+/)
    .map((part) => Number.parseFloat(part) || 0);
  const spread = (saturation / 100) * Math.min(lightness / 100, 1 - lightness / 100);
  const channel = (offset: number) => {
    const sixth = (((offset + hue / 30) % 12) + 12) % 12;
    const share = lightness / 100 - spread * Math.max(-1, Math.min(sixth - 3, 9 - sixth, 1));
    return Math.round(clamp(share, 0, 1) * 255)
      .toString(16)
      .padStart(2, "0");
  };
  return `#${channel(0)}${channel(8)}${channel(4)}`;
}

/** The colours of the buttons that Windows draws into our title bar. */
export function titleBarOverlayColors(): { color: string; symbolColor: string } {
  const foreground = getComputedStyle(document.documentElement).getPropertyValue("--foreground");
  return { color: "#00000000", symbolColor: hslToHex(foreground.trim() || "0 0% 100%") };
}

/** Hands the colours of the theme on screen to the desktop host. */
export function syncTitleBarOverlay(): void {
  if (!isWindowsDesktop) return;
  // The buttons keep their old colour then; the operation has reported the failure.
  invokeDesktop("set_title_bar_overlay", titleBarOverlayColors()).catch(() => {});
}
