// @vitest-environment happy-dom
import { resolveObjectURL } from "node:buffer";
import { act, cleanup, renderHook } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { SyncPhase } from "@/wire/phases";
import { clientAtom } from "../current-client";
import { localAddress } from "./local-addresses";
import { type MediaUrlOptions, resolveMediaUrl } from "./media-url";
import { blobCache, scheduleBlobCleanup } from "./page-blob-cache";
import { warmPendingPreviews } from "./pending-previews";
import { FakeCaches } from "./testing/fake-caches";
import { fakeClient, fileWith, pendingMessage } from "./testing/fake-client";
import { LARGE_DOWNLOAD_BYTES, transfers } from "./transfers";
import { useMediaUrl } from "./use-media-url";
import { useOwnVideo } from "./use-own-video";

/**
 * `vi.mock` is moved above the imports, so what its factory uses must be hoisted too. Once the
 * page's code has subscribed, `say` is its listener, and calling it plays a change of the session.
 */
const identity = vi.hoisted(() => ({
  say: (_event: string, _session: { user: { id: string } } | null) => {},
}));
vi.mock("@/identity/identity", () => ({
  iamClient: {
    auth: {
      onAuthStateChange(listener: typeof identity.say) {
        identity.say = listener;
      },
    },
  },
}));

/** By "file/variant": what the service has, or how long it takes. */
let files: Record<string, string | Promise<string>>;
/**
 * What was asked of the network, in order. Reading a `blob:` address isn't counted.
 */
let fetched: string[];
/** What the service says of a file's size. */
let length: number;
let client: ReturnType<typeof fakeClient>;

/**
 * Node gives undefined for a revoked address; the error is the one that a browser's fetch would
 * throw.
 */
function blobAt(url: string) {
  const blob = resolveObjectURL(url);
  if (!blob) throw new TypeError("Failed to fetch");
  return blob;
}

beforeEach(() => {
  files = {};
  fetched = [];
  length = 5;
  // Two kinds of addresses come here: those of blobs are read from the memory, all others are
  // noted and answered from `files`.
  vi.stubGlobal("fetch", async (url: string) => {
    if (url.startsWith("blob:")) {
      const { type } = blobAt(url);
      return { blob: async () => new Blob([await contentOf(url)], { type }) };
    }
    const name = url.replace("https://files.test/", "");
    fetched.push(name);
    // Awaited, so that a test can put a promise here and decide when the answer arrives. A name
    // that isn't there becomes a 404.
    const content = await files[name];
    // The length is told apart from the content, so a few bytes can pass for a large file.
    const headers = { "content-type": "image/webp", "content-length": String(length) };
    return content ? new Response(content, { headers }) : new Response(null, { status: 404 });
  });
  vi.stubGlobal("caches", new FakeCaches());
  client = fakeClient();
  clientAtom.set(client);
});
// Hooks are unmounted first, so none reacts to the client going away. The blob cache is shared by
// all tests here and would hand its addresses on to the next one.
afterEach(async () => {
  cleanup();
  clientAtom.set(null);
  await blobCache.clear();
  vi.unstubAllGlobals();
});

/**
 * The hook gives undefined while it doesn't know yet, null when there is nothing to show, and
 * otherwise the address.
 */
const show = (fileId: string | null, options?: MediaUrlOptions) =>
  renderHook(() => useMediaUrl(fileId, options)).result;

const contentOf = (url?: string | null) => blobAt(String(url)).text();

test("pictures of the same file share one fetch, and later ones are there at once", async () => {
  files = { "a/preview": "small" };
  const [first, second] = [show("a"), show("a")];
  expect([first.current, second.current]).toEqual([undefined, undefined]);
  await vi.waitFor(() => {
    expect(first.current).toMatch(/^blob:/);
    expect(second.current).toBe(first.current);
  });
  // Read right after the first render, without waiting: a known address must not flicker through
  // undefined.
  expect(show("a").current).toBe(first.current);
  expect(await contentOf(first.current)).toBe("small");
  expect(fetched).toEqual(["a/preview"]);
  expect(show(null).current).toBeNull();
});

test("without the variant the original stands in, if it may", async () => {
  files = { "a/original": "large" };
  const strict = show("a", { originalFallback: false });
  await vi.waitFor(() => expect(strict.current).toBeNull());
  const picture = show("a");
  await vi.waitFor(() => expect(picture.current).toMatch(/^blob:/));
  // The strict hook stops after the missing preview. The second asks for the preview again, as a
  // miss isn't final, and then for the original.
  expect(fetched).toEqual(["a/preview", "a/preview", "a/original"]);
  // The original is kept under the preview's key, so the next one to ask for the preview finds it.
  expect(await (await blobCache.get("media", "a:preview"))?.text()).toBe("large");
});

test.each([
  ["its file gets variants", () => client.stores.files.setKey("a", fileWith(["preview"]))],
  [
    "the connection is back",
    () => {
      const { connection } = client.stores;
      connection.set({ ...connection.get(), sync: SyncPhase.Live });
    },
  ],
])("a missing picture appears when %s", async (_, happens) => {
  const picture = show("a");
  await vi.waitFor(() => expect(picture.current).toBeNull());
  // The service has the picture from here on, but the hook can't know; only the event that follows
  // makes it ask again.
  files = { "a/preview": "small" };
  act(happens);
  await vi.waitFor(() => expect(picture.current).toMatch(/^blob:/));
});

test("the download of a large original is listed under its name", async () => {
  files = { "a/original": "large" };
  // The size the service tells makes the download a large one, although the body has just five
  // bytes. The finished transfer is expected to show the told size.
  length = LARGE_DOWNLOAD_BYTES;
  client.stores.files.setKey("a", fileWith([], "film.mp4"));
  await resolveMediaUrl(client, "a", { kind: "original" });
  const arrived = { kind: "download", name: "film.mp4", state: "done", received: length };
  expect(transfers.get("a:download")).toMatchObject(arrived);
});

test("the next user gets pictures of his own, and nothing of the one before", async () => {
  files = { "a/preview": "small" };
  let arrive = (_: string) => {};
  // Anna's second picture hangs until `arrive` is called, which happens only after Bob has taken
  // over.
  files["late/preview"] = new Promise((resolve) => {
    arrive = resolve;
  });
  identity.say("SIGNED_IN", { user: { id: "anna" } });
  const [seen, late] = [show("a"), show("late")];
  await vi.waitFor(() => expect(seen.current).toMatch(/^blob:/));
  const before = seen.current;
  // A new token for the same user must leave the addresses alone.
  identity.say("TOKEN_REFRESHED", { user: { id: "anna" } });
  expect(blobCache.peekUrl("media", "a:preview")).toBe(before);

  // The event is the same as before; the other user id alone makes it a change of user, which
  // empties the cache.
  identity.say("TOKEN_REFRESHED", { user: { id: "bob" } });
  // The answer to Anna's request comes too late and must not be shown to Bob, so the hook ends at
  // null.
  arrive("late");
  await vi.waitFor(() => expect(late.current).toBeNull());
  // A new client makes the mounted hooks ask again, and the same file gets a new address.
  act(() => clientAtom.set(fakeClient()));
  await vi.waitFor(() => expect(seen.current).toMatch(/^blob:/));
  expect(seen.current).not.toBe(before);
  expect(await contentOf(seen.current)).toBe("small");
});

test("a photo that is being sent shows itself, also when its tab is gone", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const localUrl = URL.createObjectURL(new Blob(["mine"], { type: "image/png" }));
  warmPendingPreviews(client);
  const { pendingMessages } = client.stores;
  pendingMessages.setKey("m", pendingMessage("m", [{ localUrl }]));
  // The same message again, now with the id of its uploaded file. Only from here on can the local
  // picture be found by file.
  pendingMessages.setKey("m", pendingMessage("m", [{ localUrl, fileId: "a" }]));
  // Whatever variant or bucket is asked for, the sender sees his own picture, and in the first
  // render.
  for (const options of [{}, { kind: "original" }, { bucket: "avatar" }] as const) {
    expect(show("a", options).current).toBe(localUrl);
  }
  // Waits until the bytes are in the cache; after that the picture no longer depends on the
  // message's own address.
  await vi.waitFor(async () => expect(await blobCache.get("media", "a:preview")).not.toBeNull());
  vi.advanceTimersByTime(60_000);
  // Revoking stands for the end of the tab that made the address. What the hook gives now must
  // still be readable.
  URL.revokeObjectURL(localUrl);
  expect(await contentOf(show("a").current)).toBe("mine");

  files = { "b/preview": "small" };
  // The address is dead already, so its bytes can't be copied. It is shown at first, then the
  // picture from the service takes its place.
  pendingMessages.setKey("n", pendingMessage("n", [{ localUrl, fileId: "b" }]));
  const picture = show("b");
  expect(picture.current).toBe(localUrl);
  await vi.waitFor(async () => expect(await contentOf(picture.current)).toBe("small"));
  vi.useRealTimers();
});

test("the bytes of a video that was sent leave the memory after a while, once nobody shows it", () => {
  vi.useFakeTimers();
  const localUrl = localAddress(new Blob(["mine"]));
  const stop = warmPendingPreviews(client);
  const { pendingMessages } = client.stores;
  pendingMessages.setKey("m", pendingMessage("m", [{ kind: "video", localUrl, fileId: "a" }]));
  // Two places show the video, so the address has two holders.
  const [bubble, viewer] = [1, 2].map(() => renderHook(() => useOwnVideo("a")));
  pendingMessages.delKey("m");
  // Ten minutes after the message has left the table, nobody but the holders needs the address.
  vi.advanceTimersByTime(600_000);
  bubble?.unmount();
  // Letting go is only acted on in a timeout of 0, so the clock has to move on for the check to
  // run.
  vi.advanceTimersByTime(1);
  expect(viewer?.result.current).toBe(localUrl);
  expect(resolveObjectURL(localUrl)).toBeDefined();
  viewer?.unmount();
  vi.advanceTimersByTime(1);
  // With the last holder gone the address is revoked, and the browser may free the bytes.
  expect(resolveObjectURL(localUrl)).toBeUndefined();
  expect(renderHook(() => useOwnVideo("a")).result.current).toBeNull();
  stop();
  vi.useRealTimers();
});

test("old media are dropped 5 s after the first live sync", () => {
  vi.useFakeTimers();
  const clean = vi.spyOn(blobCache, "cleanup").mockResolvedValue();
  scheduleBlobCleanup(client);
  const stop = scheduleBlobCleanup(client);
  // The second live sync must not lead to a second cleaning.
  for (const phase of [SyncPhase.Live, SyncPhase.Reconnecting, SyncPhase.Live]) {
    client.stores.syncPhase.set(phase);
  }
  vi.advanceTimersByTime(4999);
  // Two schedules and a stop 1 ms before the time: nothing has run yet, and in the end there is
  // exactly one cleaning.
  stop();
  expect(clean).not.toHaveBeenCalled();
  vi.advanceTimersByTime(60_000);
  expect(clean).toHaveBeenCalledTimes(1);
  vi.useRealTimers();
});
