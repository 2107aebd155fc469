// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { FakeCaches } from "./testing/fake-caches";
import { fakeClient } from "./testing/fake-client";

// The blob cache's module subscribes to the sign-in state as soon as it is imported, so the method
// must exist. It never calls its listener here.
vi.mock("@/identity/identity", () => ({ iamClient: { auth: { onAuthStateChange() {} } } }));

beforeEach(() => {
  localStorage.clear();
  // Running saves, transfers and the current client live in module variables. Fresh modules keep
  // one test's saves out of the next.
  vi.resetModules();
  vi.stubGlobal("caches", new FakeCaches());
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/** The page's code as it starts with the globals of now, and somebody signed in. */
async function openPage() {
  // Imported after the reset and the stubs, these modules share one set of instances: the
  // transfers seen here are those that the saving code writes.
  const [saving, { transfers }, { savedPaths }, { blobCache }, { clientAtom }] = await Promise.all([
    import("./save-media-file"),
    import("./transfers"),
    import("./saved-paths"),
    import("./page-blob-cache"),
    import("../current-client"),
  ]);
  const client = fakeClient();
  clientAtom.set(client);
  // Waits until the save has left the running ones, then gives its entry among the transfers, or
  // undefined if it was never listed.
  const ended = (fileId: string) =>
    vi.waitFor(() => {
      expect(saving.isSaveRunning(`${fileId}:save`)).toBe(false);
      return transfers.get(`${fileId}:save`);
    });
  return { ...saving, transfers, savedPaths, blobCache, client, clientAtom, ended };
}

/** A picker whose file ends as "closed …" with its content, or "aborted". */
function stubPicker() {
  // The end stays empty until the stream is closed or aborted, so a test can tell a complete file
  // from one given up.
  const file = { end: "" };
  let content = "";
  const writable = new WritableStream<Uint8Array>({
    write: (piece) => {
      content += new TextDecoder().decode(piece);
    },
    close: () => {
      file.end = `closed ${content}`;
    },
    abort: () => {
      file.end = "aborted";
    },
  });
  // A mock, so that a test can check its arguments or let it reject as if the user had dismissed
  // it.
  const picker = vi.fn(async () => ({ createWritable: async () => writable }));
  vi.stubGlobal("showSaveFilePicker", picker);
  return { file, picker };
}

test("a browser saves into the chosen file, and asks for it within the click", async () => {
  const { file, picker } = stubPicker();
  const fetcher = vi.fn(
    async () => new Response("content", { headers: { "content-length": "7" } }),
  );
  vi.stubGlobal("fetch", fetcher);
  const { saveMediaFile, ended } = await openPage();
  saveMediaFile("a", "");
  // No await stands between the save and this check: it passes only if the picker was called
  // synchronously. The empty name has become "file".
  expect(picker).toHaveBeenCalledWith({ suggestedName: "file" });
  // The first save is still running, so this click does nothing; the single fetch counted below
  // proves it.
  saveMediaFile("a", "");
  expect(await ended("a")).toMatchObject({ state: "done", received: 7, total: 7, name: "file" });
  expect(file.end).toBe("closed content");
  expect(fetcher).toHaveBeenCalledTimes(1);
});

test("what the page has already is not fetched again", async () => {
  const { file } = stubPicker();
  const { saveMediaFile, ended, blobCache } = await openPage();
  // The key has the form that mediaKey gives for an original. Under another variant's key the save
  // wouldn't find the blob.
  await blobCache.put("media", "a:original", new Blob(["kept"]));
  saveMediaFile("a", "a.txt");
  // The four bytes of "kept" give both numbers: the total comes from the length header that
  // findFile adds.
  expect(await ended("a")).toMatchObject({ state: "done", received: 4, total: 4 });
  expect(file.end).toBe("closed kept");
});

test("a save that comes to nothing leaves no half file", async () => {
  const { saveMediaFile, cancelSave, ended, transfers } = await openPage();
  const refused = stubPicker();
  // The picker has already handed out a file when the 403 arrives, so saveTo must abort the target
  // itself; no pipe has started.
  vi.stubGlobal("fetch", async () => new Response("no", { status: 403 }));
  saveMediaFile("refused", "a.txt");
  expect(await ended("refused")).toMatchObject({ state: "error" });
  expect(refused.file.end).toBe("aborted");

  const cancelled = stubPicker();
  // Its first piece comes, the others never do.
  const endless = new ReadableStream({
    // The stream is never closed, so the pipe stays open until the cancel ends it.
    start: (controller) => controller.enqueue(new Uint8Array(3)),
  });
  vi.stubGlobal("fetch", async () => new Response(endless));
  saveMediaFile("cancelled", "a.txt");
  // Cancelling only after three bytes are counted makes sure that the stream is being written, not
  // still being fetched.
  await vi.waitFor(() => expect(transfers.get("cancelled:save")?.received).toBe(3));
  cancelSave("cancelled");
  // A canceled end passes no counts, and the last progress remains.
  expect(await ended("cancelled")).toMatchObject({ state: "canceled", received: 3 });
  expect(cancelled.file.end).toBe("aborted");

  // The rejection comes before saveTo is reached, where a transfer would start; hence no entry at
  // all.
  stubPicker().picker.mockRejectedValue(new DOMException("dismissed", "AbortError"));
  saveMediaFile("dismissed", "a.txt");
  expect(await ended("dismissed")).toBeUndefined();
});

/** A host that remembers what it was asked, and whose saved files exist until they are deleted. */
function stubHost() {
  const asked: string[] = [];
  const existing = new Set<string>();
  const listeners: Record<string, (data: object) => void> = {};
  vi.stubGlobal("desktopBridge", {
    isDesktop: true,
    // Keeps one listener for each channel, which say then calls as the host would.
    on: (channel: string, listener: (data: object) => void) => {
      listeners[channel] = listener;
    },
    invoke: async (channel: string, data: string | { key: string }) => {
      // Notes the channel with its path or key, as in "path_exists /first" or "download_to_folder
      // a:save".
      asked.push(`${channel} ${typeof data === "string" ? data : data.key}`);
      // Only a question for an existing path is answered with true; the other calls just resolve.
      return channel === "path_exists" && existing.has(String(data));
    },
  });
  const say = (channel: string, data: object) => listeners[channel]?.(data);
  return { asked, existing, say };
}

test("the desktop app saves a file once, and then shows where it is", async () => {
  const host = stubHost();
  const { saveMediaFile, ended, savedPaths, transfers } = await openPage();
  const key = "a:save";
  const saveTo = async (path: string) => {
    saveMediaFile("a", "a.txt");
    // The double click is stopped in two ways. With no path known, the first call is running
    // before it returns. With a path known, both calls wait for the host's answer, and the second
    // check in revealOrSave stops the later one.
    saveMediaFile("a", "a.txt");
    await vi.waitFor(() => expect(host.asked.at(-1)).toBe(`download_to_folder ${key}`));
    host.say("download_progress", { key, received: 5, total: 9 });
    expect(transfers.get(key)).toMatchObject({ state: "active", received: 5, total: 9 });
    // The file exists before the host reports the end, so that the next click finds it.
    host.existing.add(path);
    host.say("download_done", { key, state: "done", path });
    expect(await ended("a")).toMatchObject({ state: "done", savedPath: path });
  };
  await saveTo("/first");
  // The path is known and the file exists, so this click reveals it and starts no download.
  saveMediaFile("a", "a.txt");
  await vi.waitFor(() => expect(host.asked.at(-1)).toBe("reveal_in_folder /first"));
  // With the file deleted the remembered path no longer helps: the next click downloads again, and
  // the new path replaces the old.
  host.existing.clear();
  await saveTo("/second");
  expect(savedPaths.get()).toEqual({ a: "/second" });
  // Five clicks in all, but two downloads.
  expect(host.asked.filter((line) => line.startsWith("download_to_folder"))).toHaveLength(2);
});

test("a desktop save can fail, and be cancelled even before the host knows of it", async () => {
  const host = stubHost();
  const { saveMediaFile, cancelSave, ended, savedPaths, client } = await openPage();
  saveMediaFile("early", "a.txt");
  // Comes while the save still waits for its download address. The flag set here keeps
  // saveFileDesktop from handing the download to the host.
  cancelSave("early");
  expect(await ended("early")).toMatchObject({ state: "canceled" });
  expect(host.asked).not.toContain("download_to_folder early:save");

  saveMediaFile("waiting", "a.txt");
  await vi.waitFor(() => expect(host.asked).toContain("download_to_folder waiting:save"));
  // The host sends no event here; the answer to the cancel request alone ends the save.
  cancelSave("waiting");
  expect(await ended("waiting")).toMatchObject({ state: "canceled" });

  saveMediaFile("broken", "a.txt");
  await vi.waitFor(() => expect(host.asked).toContain("download_to_folder broken:save"));
  host.say("download_done", { key: "broken:save", state: "error" });
  expect(await ended("broken")).toMatchObject({ state: "error" });

  // Without an address the save fails before the host is asked, and ends through the catch in
  // saveFileDesktop.
  client.media.downloadUrl = () => Promise.reject(new Error("no access token"));
  saveMediaFile("unknown", "a.txt");
  expect(await ended("unknown")).toMatchObject({ state: "error" });
  // None of the four saves got as far as a path worth remembering.
  expect(savedPaths.get()).toEqual({});
});

test("a file that arrives after its user has signed out is not remembered", async () => {
  const host = stubHost();
  const { saveMediaFile, ended, savedPaths, clientAtom } = await openPage();
  saveMediaFile("a", "a.txt");
  await vi.waitFor(() => expect(host.asked).toContain("download_to_folder a:save"));
  // Another client takes the place of the one that started the save. When the save ends, endSave
  // compares the two and leaves the path out.
  clientAtom.set(fakeClient());
  host.say("download_done", { key: "a:save", state: "done", path: "/late" });
  // The end must have been handled first, or the empty list would prove nothing.
  await ended("a");
  expect(savedPaths.get()).toEqual({});
});

test("the 500 files saved last are remembered", async () => {
  const { savedPaths, rememberSavedPath } = await import("./saved-paths");
  // The bounds are inclusive: 0 to 500 makes 501 files, one more than are kept, so "file 0" drops
  // out.
  for (let index = 0; index <= 500; index++) rememberSavedPath(`file ${index}`, "/path");
  const fileIds = Object.keys(savedPaths.get());
  // Keys such as "file 1" aren't integers, so the object lists them in the order they were added,
  // oldest first.
  expect([fileIds.length, fileIds[0], fileIds.at(-1)]).toEqual([500, "file 1", "file 500"]);
});
