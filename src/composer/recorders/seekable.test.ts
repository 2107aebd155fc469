/*
 * Runs seekable on a small handwritten recording and on blobs that it must leave alone.
 */
import { expect, test } from "vitest";
import { seekable } from "./seekable";

const hex = (text: string) =>
  Uint8Array.from(text.match(/\w\w/g) ?? [], (byte) => parseInt(byte, 16));

/** As Firefox writes it: a segment and a cluster that don't know their ends, a picture and a sound. */
const recording = (firstSound: string, lastSound: string) =>
  hex(`
    1a45dfa3 80  18538067 01ffffffffffffff
      1654ae6b 90  ae 86 d7 81 01 83 81 01  ae 86 d7 81 02 83 81 02
      1f43b675 01ffffffffffffff  e7 81 00
        a3 85 81 0000 80 aa  a3 4006 82 0006 ${firstSound} bb a3  a3 85 81 0036 00 aa
      1f43b675 01ffffffffffffff  e7 81 05
        a3 85 82 0000 ${lastSound} bb
  `);

test("one can begin with every piece of sound in a recording", async () => {
  // The sound blocks' flags go from 00 to 80. Comparing all bytes also shows that the picture's
  // blocks, one of them with flags 00, stay untouched.
  const made = await seekable(new Blob([recording("00", "00")], { type: "video/webm" }));
  expect(new Uint8Array(await made.arrayBuffer())).toEqual(recording("80", "80"));
  expect(made.type).toBe("video/webm");
});

test("what is no such file stays as it is", async () => {
  const other = new Blob(["ftypmp42"]);
  // Compares identity: the very same blob comes back, not a copy.
  expect(await seekable(other)).toBe(other);
  const nothing = new Blob([]);
  expect(await seekable(nothing)).toBe(nothing);
});
