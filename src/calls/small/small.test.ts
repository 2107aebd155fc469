/*
 * Checks whom a small call shows and where its window may lie, without drawing anything. The
 * people of each case are put into a made-up room, whose lists go to featuredParticipants as the
 * card would pass them. The window's cases are plain numbers, worked out for a height of 9/16 of
 * the width.
 */
import { expect, test } from "vitest";
import { MadeUpRoom } from "@/media/testing/made-up-room";
import { featuredParticipants } from "./featured";
import { floatingDefaultPosition, keepInPage, resizeFloating } from "./floating-place";

/** "me" and others, each as NAME:WHAT: "speaks", "camera", "screen". */
test.each([
  ["me", "me", null, null],
  ["me anna", "anna", null, null],
  ["me:camera anna", "me", null, null],
  ["me:camera anna boris:camera", "boris", null, null],
  ["me anna boris:speaks", "boris", "boris", null],
  ["me anna:speaks boris:screen", "boris", "anna", "boris"],
  ["me anna:speaks,camera boris:screen", "anna", "anna", "boris"],
  ["me:screen anna:screen,speaks", "anna", "anna", null],
  ["me:screen anna", "me", null, "me"],
])("of the call %j a small one shows %s", (people, main, speaker, streamer) => {
  const room = new MadeUpRoom({ identity: "me", name: "" });
  for (const person of people.split(" ")) {
    const [name = "", what = ""] = person.split(":");
    // Only "me" is local; whoever joins is remote and is preferred among those with a picture.
    const participant = name === "me" ? room.local : room.join(name, name);
    if (what.includes("camera")) participant.send("camera");
    if (what.includes("screen")) participant.send("screen_share");
    if (what.includes("speaks")) participant.speak();
  }
  const featured = featuredParticipants(room.participants.get(), room.speakers.get());
  // The table says null for nobody, the function undefined, and toEqual tells them apart.
  expect([featured.main, featured.speaker, featured.streamer].map((one) => one?.identity)).toEqual(
    [main, speaker, streamer].map((name) => name ?? undefined),
  );
});

const sized = (width: number, height: number) => ({ width, height, top: 0 });
const page = sized(1920, 1080);
const start = { x: 1000, y: 500, width: 320 };

test("a window begins in the corner, and stays in reach on a smaller page", () => {
  expect(floatingDefaultPosition(320, page)).toEqual({ x: 1576, y: 876 });
  expect(floatingDefaultPosition(320, sized(300, 200))).toEqual({ x: 24, y: 24 });
  expect(keepInPage(start, sized(800, 600))).toEqual({ x: 480, y: 420, width: 320 });
  // The page is narrower than the window, so the width falls to 300 and the height to 168.75,
  // which leaves 600 - 168.75 = 431.25 for y.
  expect(keepInPage(start, sized(300, 600))).toEqual({ x: 0, y: 431.25, width: 300 });
});

test("no window gets under a title bar", () => {
  const withBar = { ...page, top: 32 };
  expect(keepInPage({ ...start, y: -50 }, withBar).y).toBe(32);
  // Pulling up by 90 adds 160 to the width and would put y at -50; the bar stops it at 32.
  expect(resizeFloating({ ...start, y: 40 }, "top", 0, -90, withBar).y).toBe(32);
});

// An edge ignores movement along itself, a corner the vertical one. For "left", 320 + 900 is cut
// to 800, so x moves by 480 and not by 900.
test.each([
  ["top", 50, -90, { x: 1000, y: 410, width: 480 }],
  ["left", -900, 0, { x: 520, y: 500, width: 800 }],
  ["right", -200, 0, { x: 1000, y: 500, width: 240 }],
  ["top-left", 32, -300, { x: 1032, y: 518, width: 288 }],
  ["bottom-right", 160, -500, { x: 1000, y: 500, width: 480 }],
] as const)("pulled by its %s by %i, %i the window keeps the other side", (handle, dx, dy, end) => {
  expect(resizeFloating(start, handle, dx, dy, page)).toEqual(end);
});
