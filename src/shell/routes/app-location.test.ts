/*
 * Checks that addresses survive being read and written, that other spellings come down to one
 * form, and which addresses count as one place.
 */
import { expect, test } from "vitest";
import "./shell-dialogs";
import { canonicalAppUrl, parseAppLocation, serializeAppLocation, splitUrl } from "./app-location";

const parse = (url: string) => parseAppLocation(...splitUrl(url));

// The keys stand in the order in which they are written: forum, panel, then dialogs.
test.each([
  "/app",
  "/app?settings&notifications",
  "/chats?forum=f",
  "/chat/42?panel=info&tab=files&settings",
  "/chat/42?thread=7&settings=privacy&edit=42&profile=u&join=Ab_9-x",
  "/chat/42?panel=call",
  "/chat/a%2Fb?panel=pinned",
  "/@team?new=forum",
])("%s is written as it was read", (url) => {
  const location = parse(url);
  expect(location && serializeAppLocation(location)).toBe(url);
});

// A thread that is no number, or is above 2^64 - 1, is dropped, and then panel=pinned counts. The
// msg and tl go into jump, which is never written back.
test.each([
  ["/+Ab_9-x", "/app?join=Ab_9-x"],
  ["/join/x", "/app?join=x"],
  ["/news/5?newsList", "/app?news=5&newsList"],
  ["/notifications", "/app?notifications"],
  ["/", "/app"],
  ["/chat/7?thread=abc&panel=pinned", "/chat/7?panel=pinned"],
  ["/chat/7?thread=99999999999999999999", "/chat/7"],
  ["/chat/7?msg=12&tl=9", "/chat/7"],
  ["/app?panel=info&x=1", "/app"],
])("%s means the same as %s", (url, expected) => {
  const location = parse(url);
  expect(location && serializeAppLocation(location)).toBe(expected);
});

test("a link may lead to a message", () => {
  expect(parse("/chat/7?msg=12&tl=9")?.jump).toEqual({ msgId: 12n, timelineId: "9" });
  expect(parse("/chat/7?msg=x")?.jump).toBeUndefined();
});

test.each(["/@ab", "/@1team", "/+a.b", "/join/", "/chat", "/chat/1/2", "/call/x", "/auth"])(
  "%s is no place of the app",
  (url) => expect(parse(url)).toBeNull(),
);

// Values are emptied only for dialogs with hasPages, so profile=a and profile=b stay apart.
test.each([
  ["/chat/1?panel=info&tab=media", "/chat/1?panel=info", true],
  ["/app?settings=privacy", "/app?settings", true],
  ["/app?new=group", "/app?new=forum", true],
  ["/app?settings", "/app", false],
  ["/app?profile=a", "/app?profile=b", false],
  ["/chat/1?tab=media", "/chat/1", true],
])("%s and %s show one place: %s", (a, b, isSame) => {
  expect(canonicalAppUrl(a) === canonicalAppUrl(b)).toBe(isSame);
});
