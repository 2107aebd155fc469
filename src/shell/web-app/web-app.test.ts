/*
 * Checks the decisions about device, platform, viewport and updates, each made from arguments
 * alone. No browser state has to be faked for them.
 */
import { expect, test } from "vitest";
import { detectPlatform, iosViewport, isIosDevice } from "./device";
import { pwaUpdateDecision } from "./updates";

// The first two rows differ only in touch points: a "MacIntel" platform counts as iOS from two
// upwards.
test.each([
  ["Macintosh; Intel Mac OS X", "MacIntel", 5, true],
  ["Macintosh; Intel Mac OS X", "MacIntel", 0, false],
  ["iPhone; CPU iPhone OS 19 like Mac OS X", "iPhone", 5, true],
  ["X11; Linux x86_64", "Linux", 10, false],
])("%s with %s and %i touch points is iOS: %s", (userAgent, platform, maxTouchPoints, expected) => {
  expect(isIosDevice({ userAgent, platform, maxTouchPoints })).toBe(expected);
});

// Both zoom entries and the blank one are dropped, the others keep their order, and
// `maximum-scale=1` comes last.
test("only iOS gives up its zoom, and only the entries about it", () => {
  const content = "width=device-width, maximum-scale=5,user-scalable=no, ,viewport-fit=cover";
  expect(iosViewport(content)).toBe("width=device-width, viewport-fit=cover, maximum-scale=1");
});

test.each([
  ["Mozilla (Macintosh)", "mac"],
  ["Mozilla (Windows NT 10.0)", "win"],
  ["Mozilla (X11; Fedora)", "linux"],
  ["Mozilla", "web"],
])("%s is %s", (userAgent, platform) => {
  expect(detectPlatform(userAgent)).toBe(platform);
});

// Only the first row meets all three conditions; each other row breaks exactly one of them.
test.each([
  [true, false, "hidden", "apply"],
  [true, true, "hidden", "wait"],
  [true, false, "visible", "wait"],
  [false, false, "hidden", "wait"],
] as const)("new version %s, in a call %s, page %s: %s", (isPending, isInCall, seen, decision) => {
  expect(pwaUpdateDecision(isPending, isInCall, seen)).toBe(decision);
});
