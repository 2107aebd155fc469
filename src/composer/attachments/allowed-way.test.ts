/*
 * Checks inAllowedWay against a table of file types, intentions and chat rights, covering the way
 * as meant, the switch to the other way and the refusal.
 */
import { expect, test } from "vitest";
import { inAllowedWay } from "./allowed-way";

const all = { canAttachPhotoVideo: true, canAttachFile: true, canAttachMusic: true };
const none = { canAttachPhotoVideo: false, canAttachFile: false, canAttachMusic: false };
/**
 * Each of these grants a single right on top of none, so a case shows which right let the file
 * through.
 */
const onlyFiles = { ...none, canAttachFile: true };
const onlyMedia = { ...none, canAttachPhotoVideo: true };
const onlyMusic = { ...none, canAttachMusic: true };

// The last column is the expected asDocument: false for media, true for a file, null when it may
// not go.
test.each([
  ["a photo where all is allowed", "image/png", false, all, false],
  ["a photo meant as a file", "image/png", true, all, true],
  ["a photo where only files are", "image/png", false, onlyFiles, true],
  ["a photo meant as a file where only photos are", "image/png", true, onlyMedia, false],
  ["a photo where only music is", "image/png", false, onlyMusic, null],
  ["a song where only music is", "audio/mpeg", false, onlyMusic, false],
  ["a song where only photos are", "audio/mpeg", false, onlyMedia, null],
  ["a text where only media are", "text/plain", false, onlyMedia, null],
  ["a text where only files are", "text/plain", true, onlyFiles, true],
  ["a text in a thread", "text/plain", false, none, null],
])("%s", (_, type, asDocument, rights, sentAsDocument) => {
  // Empty content will do, because the type alone decides.
  const attachment = { file: new File([], "it", { type }), asDocument };
  expect(inAllowedWay(attachment, rights)?.asDocument ?? null).toBe(sentAsDocument);
});
