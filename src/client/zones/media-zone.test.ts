import { MediaService } from "@proto/ulmera/v1/rpc/media_pb";
import { afterEach, expect, test, vi } from "vitest";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { startTestService } from "../../../service/testing";
import { World } from "../world/world";
import { MediaZone } from "./media-zone";
import { type PutPart, uploadPart } from "./part-upload";
import { FakeRpc } from "./testing/fake-rpc";

const fileOf = (content: BlobPart) => ({
  blob: new Blob([content]),
  mime: "text/plain",
  fileName: "notes.txt",
});

test("a file of two parts arrives whole, though one had to be sent again", async () => {
  const service = await startTestService();
  const anna = await service.createUser({ name: "Anna" });
  const world = new World();
  const media = new MediaZone(world, service.as(anna).media);
  // Bytes count from 0 to 250 and start over. As 5,242,880 leaves 243 when divided by 251, the
  // second part begins with 243 and not 0, so swapped parts would not compare equal.
  const content = new Uint8Array(6_000_000).map((_, place) => place % 251);
  const progress: number[] = [];
  service.media({ failParts: 1 });
  const file = await media.upload(fileOf(content), {
    onProgress: (sent, total) => progress.push(sent, total),
  });
  // Two reports, each a pair of sent and total: the first part of 5,242,880 bytes, then the other
  // 757,120. The part that was sent again adds no report.
  expect(progress).toEqual([5_242_880, 6_000_000, 6_000_000, 6_000_000]);
  const url = await media.downloadUrl(uuidToString(file.id) as string);
  const received = await (await fetch(url)).arrayBuffer();
  expect(Buffer.from(received).equals(content)).toBe(true);
  await service.stop();
});

/** A service that takes a file in parts of this size. */
function partsOf(partSize: number, putPart: PutPart) {
  const rpc = new FakeRpc();
  const file = { id: uuidFromString(randomUuid()) };
  rpc.answer(MediaService, {
    initUpload: {
      outcome: { case: "upload", value: { uploadId: uuidFromString(randomUuid()), partSize } },
    },
    // The address names its part, so putPart and the expectations can tell which one is being
    // sent.
    getUploadPartURL: ({ partNumber }) => ({ url: `part ${partNumber}` }),
    completeUpload: { file },
    // Aborting fails on purpose: callers must still get the error that ended the upload, not this
    // one.
    abortUpload() {
      throw new Error("gone already");
    },
  });
  const media = new MediaZone(new World(), rpc.clients.media, putPart);
  // A function, so that the calls are read when a test asks and not when it begins.
  return { rpc, media, methods: () => rpc.calls.map(([method]) => method) };
}

test("progress never falls and never exceeds the size, and parts are named in order", async () => {
  const { rpc, media } = partsOf(4, async (url, { size }, onProgress) => {
    // Six bytes make parts of 4 and 2. Each reports its full size, then falls back to 1, then
    // claims 99, yet just 4 and 6 may come out.
    for (const sent of [size, 1, 99]) onProgress(sent);
    return `tag of ${url}`;
  });
  const progress: number[] = [];
  await media.upload(fileOf("123456"), { onProgress: (sent) => progress.push(sent) });
  expect(progress).toEqual([4, 6]);
  expect(rpc.calls.at(-1)?.[1]).toMatchObject({
    parts: [
      { partNumber: 1, etag: "tag of part 1" },
      { partNumber: 2, etag: "tag of part 2" },
    ],
  });
});

test("a part that failed is sent again, three times, each time to a new address", async () => {
  // There are pauses between the attempts; fake time spares the test from waiting through them.
  vi.useFakeTimers();
  const addresses: string[] = [];
  const { media, methods } = partsOf(4, async (url) => {
    addresses.push(url);
    if (url === "part 2") throw new Error("part upload failed: 503");
    return "tag";
  });
  // The expectation is attached before time moves on, since the upload rejects during the advance
  // and would otherwise count as an unhandled rejection.
  const failed = expect(media.upload(fileOf("123456"))).rejects.toMatchObject({
    code: 2,
    message: "part upload failed: 503",
  });
  await vi.advanceTimersByTimeAsync(7000);
  await failed;
  // One first attempt and three repeats make four for part 2, while part 1 isn't sent again. Each
  // attempt asks for an address of its own, hence five requests with that of part 1.
  expect(addresses).toEqual(["part 1", ...Array(4).fill("part 2")]);
  expect(methods()).toEqual(["initUpload", ...Array(5).fill("getUploadPartURL"), "abortUpload"]);
  vi.useRealTimers();
});

test("an upload that is ended stops before its next part, and tells the service", async () => {
  const abort = new AbortController();
  const { media, methods } = partsOf(4, async () => {
    // Ends the upload while part 1 is under way. That part still succeeds, but no address is asked
    // for part 2.
    abort.abort();
    return "tag";
  });
  const upload = media.upload(fileOf("123456"), { signal: abort.signal });
  await expect(upload).rejects.toMatchObject({ code: -1, message: "upload aborted" });
  expect(methods()).toEqual(["initUpload", "getUploadPartURL", "abortUpload"]);
});

test("without a part size the upload is refused for good, but an empty file needs no parts", async () => {
  const { media, methods } = partsOf(0, async () => "tag");
  await expect(media.upload(fileOf("123456"))).rejects.toMatchObject({ code: 13, domain: null });
  await media.upload(fileOf(""));
  // Covers both uploads: six bytes can't be cut into parts of size 0, so the first is aborted; the
  // empty file goes straight from start to completion.
  expect(methods()).toEqual(["initUpload", "abortUpload", "initUpload", "completeUpload"]);
});

test("a file that the service has already is there at once", async () => {
  const rpc = new FakeRpc();
  const id = randomUuid();
  const value = { id: uuidFromString(id) };
  rpc.answer(MediaService, { initUpload: { outcome: { case: "existing", value } } });
  const world = new World();
  const media = new MediaZone(world, rpc.clients.media);
  const onProgress = vi.fn();
  await media.upload(fileOf("123"), { onProgress });
  // Nothing is sent, yet progress is told once as complete, so a caller that waits for the full
  // size gets it.
  expect(onProgress.mock.calls).toEqual([[3, 3]]);
  expect(world.tables.files.has(id)).toBe(true);
  await expect(media.downloadUrl(id)).rejects.toMatchObject({
    code: 7,
    message: `media: no access token for file ${id}`,
  });
  // Still the initUpload alone: the missing access token is noticed before the service is asked
  // for an address.
  expect(rpc.calls).toHaveLength(1);
});

// Holds for the whole file, and brings the real global back after each case below.
afterEach(() => vi.unstubAllGlobals());

test.each([
  ["its tag", 200, "tag"],
  ["a refusal", 403, "part upload failed: 403"],
  ["a lost line", 0, "part upload failed: network"],
])("a page puts a part with progress, and hears of %s", async (_, status, expected) => {
  class Request {
    upload = { onprogress: (_: object) => {} };
    /**
     * The value on the right is the parameter of the test, not the field: a field is reached
     * through this.
     */
    status = status;
    onload = () => {};
    onerror = () => {};
    open = vi.fn();
    /**
     * Answers to the lower-case name alone, although real header names ignore case, so uploadPart
     * has to ask for "etag".
     */
    getResponseHeader = (name: string) => (name === "etag" ? "tag" : null);
    send({ size }: Blob) {
      // Progress comes before the outcome, so all three cases report 3 bytes, even those that
      // fail.
      this.upload.onprogress({ lengthComputable: true, loaded: size });
      if (status) this.onload();
      else this.onerror();
    }
  }
  vi.stubGlobal("XMLHttpRequest", Request);
  const onProgress = vi.fn();
  const result = await uploadPart("https://files", new Blob(["123"]), onProgress).catch(
    (error) => error.message,
  );
  expect(result).toBe(expected);
  expect(onProgress.mock.calls).toEqual([[3]]);
});
