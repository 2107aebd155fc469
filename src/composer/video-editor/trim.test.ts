/*
 * Checks the pure parts of trimming: the transcoder's arguments, the output name, the tolerance
 * and the limits of the ends.
 */
import { expect, test, vi } from "vitest";

// trim-video imports the transcoder, which pulls in ffmpeg; an empty module will do, as no test
// here calls it. The imports below come after the mock for that reason.
vi.mock("./transcoder", () => ({}));
const { mp4Name, trimArguments } = await import("./trim-video");
const { isTrimmed, moveEnd } = await import("./trim-range");

test("the transcoder gets the kept part in the shortest numbers", () => {
  const cut = { startS: 2.5, endS: 7.5, mute: false };
  expect(trimArguments("in", "out.mp4", cut).join(" ")).toBe(
    "-ss 2.5 -i in -t 5 -c:v libx264 -preset veryfast -crf 23 -pix_fmt yuv420p " +
      "-movflags +faststart -c:a aac -b:a 128k out.mp4",
  );
  expect(trimArguments("in", "out.mp4", { ...cut, mute: true }).slice(-3)).toEqual([
    "+faststart",
    "-an",
    "out.mp4",
  ]);
});

test.each([
  ["a.b.mov", "a.b.mp4"],
  ["clip", "clip.mp4"],
])("%s becomes %s", (name, expected) => expect(mp4Name(name)).toBe(expected));

// The tolerance is 0.05 s: 0.03 and 0.02 off the ends don't count, 0.06 does.
test.each([
  [0.03, 9.98, false],
  [0.06, 10, true],
  [0, 9.9, true],
])("from %s to %s of 10 s is trimmed: %s", (start, end, expected) => {
  expect(isTrimmed({ start, end }, 10)).toBe(expected);
});

test("the ends of the kept part stay half a second apart and inside the video", () => {
  const range = { start: 2, end: 5 };
  expect(moveEnd(range, "start", 9, 10)).toEqual({ start: 4.5, end: 5 });
  expect(moveEnd(range, "end", 1, 10)).toEqual({ start: 2, end: 2.5 });
  // The limit would be 0.3 - 0.5 = -0.2, which is raised to 0.
  expect(moveEnd({ start: 0, end: 0.3 }, "start", 0.2, 0.3)).toEqual({ start: 0, end: 0.3 });
  expect(moveEnd({ start: 0, end: 0.3 }, "end", 0.1, 0.3)).toEqual({ start: 0, end: 0.3 });
});
