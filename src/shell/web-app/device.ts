/* What kind of device shows the page. */

type Device = Pick<Navigator, "userAgent" | "platform" | "maxTouchPoints">;

/** An iPad says that it is a Mac, but Macs have no touch screens. */
export const isIosDevice = (
  { userAgent, platform, maxTouchPoints } = navigator as Device,
): boolean => /iPhone|iPad|iPod/.test(userAgent) || (platform === "MacIntel" && maxTouchPoints > 1);

export const isMobileTouchDevice = (): boolean =>
  matchMedia("(pointer: coarse)").matches &&
  (isIosDevice() || /Android/i.test(navigator.userAgent));

export type Platform = "mac" | "win" | "linux" | "web";

export function detectPlatform(userAgent = navigator.userAgent): Platform {
  if (/mac/i.test(userAgent)) return "mac";
  if (/win/i.test(userAgent)) return "win";
  return /linux|x11/i.test(userAgent) ? "linux" : "web";
}

/** iOS would enlarge the page for each field that gets the focus; others keep their zoom. */
export function iosViewport(content: string): string {
  const kept = content
    .split(",")
    .map((entry) => entry.trim())
    .filter((entry) => entry !== "" && !/^(maximum-scale|user-scalable)\b/.test(entry));
  return [...kept, "maximum-scale=1"].join(", ");
}
