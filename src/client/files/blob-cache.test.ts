/*
 * Runs the blob cache against a fake of the browser's cache storage. A second BlobCache over the
 * same storage plays the page after a reload: it knows no addresses, but finds what the first one
 * wrote. The clock is faked, since the age of an entry decides whether it is touched up or
 * dropped.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { dayMs } from "@/lib/durations";
import { OperationTelemetry } from "@/telemetry/operations";
import { BLOB_MAX_BYTES, BlobCache, blobRequestUrl } from "./blob-cache";
import { FakeCaches } from "./testing/fake-caches";

const picture = new Blob(["picture"], { type: "image/webp" });
/**
 * Given as the fetcher where the disk has to answer: a fetch would fail the test.
 */
const noFetch = () => Promise.reject(new Error("nothing should be fetched"));

let caches: FakeCaches;
const newPage = () => new BlobCache(() => new OperationTelemetry());

beforeEach(() => {
  // Only the clock stands still; real timers go on.
  vi.useFakeTimers({ toFake: ["Date"] });
  caches = new FakeCaches();
  vi.stubGlobal("caches", caches);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const contentAt = async (url: string | null) => (await fetch(String(url))).text();

test("a picture is fetched once, and the next page shows it from the disk", async () => {
  const page = newPage();
  const fetcher = vi.fn(async () => picture);
  // Both calls begin before there is an address. The one that stores last is given the address of
  // the first.
  const [first, second] = await Promise.all([
    page.resolveUrl("avatar", "anna:preview", fetcher),
    page.resolveUrl("avatar", "anna:preview", fetcher),
  ]);
  expect(second).toBe(first);
  expect(page.peekUrl("avatar", "anna:preview")).toBe(first);
  // `store` doesn't wait for its write, so the entry has to be seen on the disk before another
  // page looks for it.
  await vi.waitFor(() => expect(Object.keys(caches.ages())).toHaveLength(1));

  const tomorrow = Date.now() + dayMs;
  vi.setSystemTime(tomorrow);
  const url = await newPage().resolveUrl("avatar", "anna:preview", noFetch);
  expect(await contentAt(url)).toBe("picture");
  const entry = blobRequestUrl("avatar", "anna:preview");
  // Reading an entry writes it anew with the current time, again without anybody waiting for it.
  await vi.waitFor(() => expect(caches.ages()).toEqual({ [entry]: tomorrow }));
});

test("what can't be kept is shown all the same", async () => {
  const page = newPage();
  // An own `size` hides the real one, so no 50 MB have to be made.
  const large = Object.defineProperty(new Blob(), "size", { value: BLOB_MAX_BYTES + 1 });
  expect(await page.put("media", "film:original", large)).toBe(false);
  expect(await page.resolveUrl("media", "film:original", async () => large)).toMatch(/^blob:/);
  // Now both the lookup and the write fail; each failure is swallowed, and the blob still gets its
  // address.
  vi.stubGlobal("caches", { open: () => Promise.reject(new Error("the disk is full")) });
  expect(await page.resolveUrl("media", "a:preview", async () => picture)).toMatch(/^blob:/);
  vi.unstubAllGlobals();
  expect(await page.resolveUrl("media", "b:preview", async () => picture)).toMatch(/^blob:/);
});

test("cleaning drops media after 5 days, faces after 30, and what has no age", async () => {
  const page = newPage();
  await page.put("media", "old", picture);
  await page.put("avatar", "old", picture);
  const media = await caches.open("ulmera-blobs-v2");
  // Written past BlobCache and so without a time of last access. The missing header counts as 0,
  // the year 1970, which is older than any limit.
  await media.put(blobRequestUrl("media", "ageless"), new Response(picture));
  // Six days are more than the 5 for media and less than the 30 for avatars.
  vi.setSystemTime(Date.now() + 6 * dayMs);
  await page.put("media", "new", picture);
  await page.cleanup();
  const kept = [blobRequestUrl("media", "new"), blobRequestUrl("avatar", "old")];
  expect(Object.keys(caches.ages())).toEqual(kept);
});

test("signing out leaves nothing, not even what is still on its way", async () => {
  const page = newPage();
  const url = await page.resolveUrl("media", "seen:preview", async () => picture);
  page.localPreviews.setKey("sent", URL.createObjectURL(picture));
  let arrive = (_: Blob) => {};
  const late = page.resolveUrl("media", "late:preview", () => new Promise((r) => (arrive = r)));
  await vi.waitFor(() => expect(arrive).toHaveLength(1));
  await page.clear();
  arrive(picture);
  // This call took its signal before `clear` aborted it. The new controller that `clear` sets up
  // doesn't revive it.
  expect(await late).toBeNull();
  expect(caches.ages()).toEqual({});
  expect([page.objectUrls.size, page.localPreviews.size]).toEqual([0, 0]);
  // A revoked address can't be fetched any more, even by who still has it.
  await expect(contentAt(url)).rejects.toThrow();
});

// SVG passes as an image by its prefix, but its "xml" rules it out; an empty type has no prefix
// that would pass.
test.each([
  ["image/png", "image/png"],
  ["audio/ogg", "audio/ogg"],
  ["image/svg+xml", "application/octet-stream"],
  ["text/html", "application/octet-stream"],
  ["", "application/octet-stream"],
])("a file of type %j can't run as a page of ours", async (type, shown) => {
  const url = newPage().store("media", "file", new Blob(["<script/>"], { type }));
  expect((await fetch(url)).headers.get("content-type")).toBe(shown);
});
