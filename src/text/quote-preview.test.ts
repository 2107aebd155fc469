/*
 * Checks what a reply shows of the message it answers: author, text, picture and whether it holds
 * code. Users and files come from maps keyed by the text of their ids, as the builder looks them
 * up. One case has the answered message loaded, the other goes through what remains without it.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { type MediaFile, MediaFileSchema } from "@proto/ulmera/v1/domain/media_pb";
import { MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { expect, test } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { plainEntity } from "./formatted-text";
import { buildQuotePreview } from "./quote-preview";

const files = new Map<string, MediaFile>();
/** Stores a file and returns what a message holds of it. */
function file(fields: MessageInitShape<typeof MediaFileSchema>) {
  const id = randomUuid();
  files.set(id, create(MediaFileSchema, fields));
  return uuidFromString(id);
}
const message = (fields: MessageInitShape<typeof MessageSchema>) => create(MessageSchema, fields);
const photo = { mime: "image/png", image: {} };

const ann = randomUuid();
const users = new Map([[ann, create(UserSchema, { displayName: "Ann" })]]);
/**
 * Taken from a created message, so that it is a complete reply with defaults filled in. It has no
 * quote, which makes the builder fall back to the answered message's preview.
 */
const reply = message({ reply: { toMsgId: 1n } }).reply;
const senderUserId = uuidFromString(ann);

test("shows who said what, with the first picture", () => {
  const large = file(photo);
  // The first variant has no inline bytes and must be skipped in favour of the second.
  const small = file({ ...photo, variants: [{}, { inlineBytes: new Uint8Array([1, 2, 3]) }] });
  const text = { text: "x()", entities: [plainEntity("code", 0, 3)] };
  const quote = (...fileIds: ReturnType<typeof file>[]) =>
    buildQuotePreview(reply, message({ senderUserId, text, fileIds }), users, files);
  // Label and picture come from different files: the label describes the first file, a document,
  // while the thumbnail belongs to the first visual one. The bytes 1, 2, 3 are `AQID` in base64.
  expect(quote(file({ mime: "text/plain" }), small, large)).toMatchObject({
    author: "Ann",
    text: "📎 File, x()",
    thumbUrl: "data:image/jpeg;base64,AQID",
    isCode: true,
  });
  // The first picture is chosen even without a thumbnail; the later one doesn't lend its own.
  expect(quote(large, small)).toMatchObject({ file: photo, thumbUrl: null });
});

test("does without the message that it answers", () => {
  const unknown = { author: "Unknown", file: null, thumbUrl: null, isCode: false };
  expect(buildQuotePreview(reply, undefined, users, files)).toEqual({ ...unknown, text: "…" });
  // A quote stored in the reply serves when the message is missing, cut to 139 letters and an
  // ellipsis, 140 in all.
  const quoting = message({ reply: { quote: { text: "a".repeat(200) } } }).reply;
  expect(buildQuotePreview(quoting, null, users, files)?.text).toBe(`${"a".repeat(139)}…`);
  expect(buildQuotePreview(undefined, message({}), users, files)).toBeNull();
  const deleted = message({ senderUserId, isDeleted: true });
  expect(buildQuotePreview(reply, deleted, users, files)?.text).toBe("Message deleted");
});
