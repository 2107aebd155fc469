// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { LiveRoom } from "./live-room";

test("the sound of a room ends once, whoever ends the room in the same moment", async () => {
  const close = vi.fn(async () => {});
  // A room makes its `AudioContext` while it is built, so the fake has to be there first.
  vi.stubGlobal(
    "AudioContext",
    class extends EventTarget {
      state = "running";
      close = close;
    },
  );
  const room = new LiveRoom(null);
  // Both calls get as far as closing the sound; `once` lets one through.
  await Promise.all([room.disconnect(), room.disconnect()]);
  expect(close).toHaveBeenCalledTimes(1);
});
