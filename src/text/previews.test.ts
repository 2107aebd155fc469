/*
 * Checks the two ways a message becomes one line: the chat list's, with drafts, actions and call
 * invitations, and the quoting one, which trims words and puts a file's label before them. Message
 * fields are built while the tables are evaluated, and files go into a shared map at that moment,
 * so lookups work once the tests run. Expected texts are real translations, which makes the
 * current language a state that the tests share.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { type MediaFile, MediaFileSchema } from "@proto/ulmera/v1/domain/media_pb";
import { ContentKind, MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { afterAll, beforeEach, expect, test } from "vitest";
import { setLanguage } from "@/i18n/i18n";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { lastMessagePreview, messagePreview, previewSnippet } from "./previews";

// The table below leaves Russian set after each row, so English has to come back before the next
// test starts.
beforeEach(() => setLanguage("en"));
afterAll(() => setLanguage("en"));

/**
 * Must stand above the tables: their rows call `file` while the module loads.
 */
const files = new Map<string, MediaFile>();
/** Stores a file and returns what a message holds of it. */
function file(fields: MessageInitShape<typeof MediaFileSchema>) {
  // The map is keyed by the id's text while the message holds its converted form. The preview
  // turns that form back into text with `uuidToString`, and the two texts have to match for the
  // file to be found.
  const id = randomUuid();
  files.set(id, create(MediaFileSchema, fields));
  return uuidFromString(id);
}
type Fields = MessageInitShape<typeof MessageSchema>;
const message = (fields: Fields) => create(MessageSchema, fields);
const said = (text: string): Fields => ({ text: { text } });
const holding = (fields: MessageInitShape<typeof MediaFileSchema>): Fields => ({
  fileIds: [file(fields)],
});
const photo = { mime: "image/png", image: {} };

// Several rows fix the order of precedence: deletion beats text, a poll beats its text, and a
// forward beats a reply. A text counts as a call invitation when its first share link leads to a
// call, so the row that starts with another link keeps its words. A file id without a record still
// reads as a file.
test.each<[Fields, english: string, russian: string]>([
  [{ isDeleted: true, ...said("a") }, "Message deleted", "Сообщение удалено"],
  [{ action: { kind: { case: "callStarted", value: {} } } }, "Call started", "Звонок начался"],
  [{ contentKind: ContentKind.POLL, ...said("a") }, "📊 Poll", "📊 Опрос"],
  [{ contentKind: ContentKind.TODO }, "📋 Checklist", "📋 Чеклист"],
  [said("a\nb"), "a\nb", "a\nb"],
  [said("Join ulmera://call/x, please"), "Call invitation", "Приглашение в звонок"],
  [
    said("ulmera://@ann ulmera://call/x"),
    "ulmera://@ann ulmera://call/x",
    "ulmera://@ann ulmera://call/x",
  ],
  [holding(photo), "Photo", "Фото"],
  [holding({ mime: "video/mp4", video: {} }), "Video", "Видео"],
  [holding({ mime: "video/mp4", video: { isRound: true } }), "Video message", "Видеосообщение"],
  [
    holding({ mime: "audio/ogg", audio: { isVoice: true } }),
    "🎤 Voice message",
    "🎤 Голосовое сообщение",
  ],
  [
    holding({ mime: "audio/mp3", audio: { title: "Song", performer: "Band" } }),
    "🎵 Song — Band",
    "🎵 Song — Band",
  ],
  [holding({ mime: "audio/mp3", audio: { performer: "Band" } }), "🎵 Band", "🎵 Band"],
  [holding({ mime: "audio/mp3" }), "🎵 Audio", "🎵 Аудио"],
  [holding({ mime: "text/plain", fileName: "a.txt" }), "📎 a.txt", "📎 a.txt"],
  [{ fileIds: [uuidFromString(randomUuid())] }, "📎 File", "📎 Файл"],
  [{ forward: {}, reply: {} }, "Forwarded message", "Пересланное сообщение"],
  [{ reply: {} }, "Reply", "Ответ"],
  [{}, "Message", "Сообщение"],
])("%o reads %j, %j in the chat list", async (fields, english, russian) => {
  expect(lastMessagePreview(message(fields), { files })).toBe(english);
  await setLanguage("ru");
  expect(lastMessagePreview(message(fields), { files })).toBe(russian);
});

// An empty draft counts as no draft, so the second call gets as far as the missing message.
test("a draft stands before the message, and a chat may have none", () => {
  expect(lastMessagePreview(message(said("a")), { draftText: "b" })).toBe("b");
  expect(lastMessagePreview(undefined, { draftText: "" })).toBe("No messages yet");
});

// The two previews word a known title differently: the chat list goes through a translation that
// names the kind, while a quote has just an emoji before the title.
test("polls and to-do lists tell their title where it is known", () => {
  const poll = message({ contentKind: ContentKind.POLL });
  const todo = message({ contentKind: ContentKind.TODO });
  const override = { pollQuestion: "Tea?" };
  expect(lastMessagePreview(poll, { override })).toBe("📊 Poll: Tea?");
  expect(lastMessagePreview(todo, { override: { todoTitle: "Buy" } })).toBe("📋 Checklist: Buy");
  expect(messagePreview(poll, files, override)).toBe("📊 Tea?");
  // The escapes make the invisible variation selector after the check mark visible here.
  expect(messagePreview(todo, files, { todoTitle: "Buy" })).toBe("\u2611\ufe0f Buy");
  expect(messagePreview(poll, files)).toBe("📊 Poll");
  // Deletion is checked before the override, so a known question can't bring back a deleted poll.
  const deleted = message({ contentKind: ContentKind.POLL, isDeleted: true });
  expect(messagePreview(deleted, files, override)).toBe("Message deleted");
});

// Blank text counts as none. A call link stays as it is, since quoting doesn't look for
// invitations. Beside a file the words are trimmed first and then cut to 100 characters, so 150
// letters become 99 and an ellipsis.
test.each<[Fields, string]>([
  [said(" a "), "a"],
  [said("  "), "Message"],
  [said("ulmera://call/x"), "ulmera://call/x"],
  [{ fileIds: [file(photo)], text: { text: ` ${"a".repeat(150)}` } }, `Photo, ${"a".repeat(99)}…`],
  [{ fileIds: [file(photo)], text: { text: " " } }, "Photo"],
])("%o is quoted as %j", (fields, expected) => {
  expect(messagePreview(message(fields), files)).toBe(expected);
});

test("no preview is longer than a line can show", () => {
  // 16 characters repeated 10,000 times, with right-to-left words among left-to-right ones, the
  // kind of line that browsers lay out slowly.
  const long = "слово word שלום ".repeat(10_000);
  const document = holding({ mime: "text/plain", fileName: long });
  const previews = [
    lastMessagePreview(message(said(long))),
    lastMessagePreview(undefined, { draftText: long }),
    lastMessagePreview(message(document), { files }),
    messagePreview(message(said(long)), files),
    messagePreview(message(document), files),
    messagePreview(message({}), files, { todoTitle: long }),
  ];
  // Comparing the filtered list with an empty one makes a failure print the texts that are too
  // long.
  expect(previews.filter(({ length }) => length > 200)).toEqual([]);
});

test("a snippet has 40 characters at most, and none of a deleted message", () => {
  // The limit counts UTF-16 units. The third text has 38 + 2 + 1 = 41 of them, and keeping 39
  // would split the emoji's pair, so the emoji goes as a whole.
  const snippets = ["a".repeat(40), "a".repeat(41), `${"a".repeat(38)}😀b`].map((text) =>
    previewSnippet(message(said(text)), files),
  );
  expect(snippets).toEqual(["a".repeat(40), `${"a".repeat(39)}…`, `${"a".repeat(38)}…`]);
  expect(previewSnippet(message({ isDeleted: true }), files)).toBeNull();
});
