/*
 * Checks which files of a message stand as pictures and which as rows, and which of two sizes a
 * picture takes. The helpers put records into one shared map and build message rows from their
 * ids; arrangeFiles gets both. The tables call the helpers while they are being built, so the
 * records are there before a case runs.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { type MediaFile, MediaFileSchema } from "@proto/ulmera/v1/domain/media_pb";
import { expect, test, vi } from "vitest";
import type { MessageRow } from "@/derived/messages/message-row";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { isUpload } from "@/widgets/media/media-item";
import { testRow } from "../list/testing";
import { arrangeFiles, type PlacedItem } from "./arrange-files";
import { shownSize } from "./shown-size";

/**
 * Nothing clears it between cases: random ids keep the records apart, and arrangeFiles looks up
 * only the ids that a row names.
 */
const files = new Map<string, MediaFile>();

/**
 * Registers the record and returns just its id. An id made without this stands for a file that is
 * not known.
 */
function file(fileName: string, fields: MessageInitShape<typeof MediaFileSchema> = {}) {
  const id = uuidFromString(randomUuid());
  const record = create(MediaFileSchema, { id, fileName, ...fields });
  // The key must be formed as arrangeFiles forms it, or the lookup misses.
  files.set(uuidToString(id) ?? "", record);
  return id;
}

const photo = () => file("photo", { image: { width: 4, height: 3 } });
const sent = (...fileIds: ReturnType<typeof file>[]) => testRow(1, { message: { fileIds } });
/**
 * The name decides the kind: "photo" is a photo, anything else a plain file.
 */
const upload = (name: string, localUrl?: string) => ({
  ...{ name, localUrl, kind: name === "photo" ? ("photo" as const) : ("file" as const) },
  ...{ mime: "", size: 1, progress: 0 },
});
/**
 * The photo among the file ids must not show up in a result: pending attachments are taken instead
 * of file ids, not added to them.
 */
const sending = (...pendingAttachments: ReturnType<typeof upload>[]) =>
  // It names the files that have arrived already.
  testRow(0, { pendingRandomId: "r", pendingAttachments, message: { fileIds: [photo()] } });

const names = (placed: readonly PlacedItem[]) =>
  placed.map(({ item }) => (isUpload(item) ? item.pending.name : item.file.fileName)).join(" ");

// After the rows come the names expected as pictures, the names expected below them, and whether a
// file is missing. A lone photo upload without a local URL goes to the rows, but in the half-sent
// album it is one of three items and counts as a picture, hence "photo photo".
test.each<[string, MessageRow[], string, string, boolean]>([
  ["a photo", [sent(photo())], "photo", "", false],
  ["several in one message", [sent(photo(), file("a.pdf"))], "photo", "a.pdf", false],
  ["one on its way", [sending(upload("photo", "blob:"))], "photo", "", false],
  ["one that can't be shown yet", [sending(upload("photo"))], "", "photo", false],
  [
    "an album that is half there",
    [sent(photo()), sending(upload("a.pdf"), upload("photo"))],
    "photo photo",
    "a.pdf",
    false,
  ],
  ["a file that nobody told of", [sent(uuidFromString(randomUuid()))], "", "", true],
])("%s", (_, rows, pictures, others, isIncomplete) => {
  const arranged = arrangeFiles(rows, files, () => {});
  expect(names(arranged.pictures)).toBe(pictures);
  expect(names(arranged.rows)).toBe(others);
  expect(arranged.isIncomplete).toBe(isIncomplete);
});

test("the cross of an upload stops its message", () => {
  const cancel = vi.fn();
  const [placed] = arrangeFiles([sending(upload("a.pdf"))], files, cancel).rows;
  // If nothing was placed, cancel is never called and the expectation below fails.
  if (placed && isUpload(placed.item)) placed.item.onCancel?.();
  expect(cancel).toHaveBeenCalledWith("r");
});

const size = (width: number, height: number) => ({ width, height });

// 1280×853 against 4000×2667 differs in shape by about 0.0005, under the limit of 0.02, so the
// record holds. 960×1280 against 4000×3000 differs by about 0.78, so the loaded size wins.
test.each([
  ["until it has loaded", size(4000, 2667), null, size(4000, 2667)],
  ["though its preview is rounded", size(4000, 2667), size(1280, 853), size(4000, 2667)],
  ["unless it is another", size(4000, 3000), size(960, 1280), size(960, 1280)],
  ["unless there is none", undefined, size(100, 50), size(100, 50)],
])("a picture has the size of its record %s", (_, recorded, loaded, expected) => {
  expect(shownSize(recorded, loaded)).toEqual(expected);
});
