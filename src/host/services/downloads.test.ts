import { EventEmitter } from "node:events";
import { readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { fakeHost } from "../testing/fake-host";
import { offerDownloads } from "./downloads";
import { sanitizeFileName } from "./file-names";

let fake: ReturnType<typeof fakeHost>;
beforeEach(() => {
  vi.useFakeTimers();
  fake = fakeHost();
  offerDownloads(fake.host);
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(fake.host.userData, { recursive: true });
});

const url = "https://ulmera.test/file?a=b";
const claim = (key: string, fileName = "photo.jpg") =>
  fake.ask("download_to_folder", { url, fileName, key });

/** The toolkit begins a download. */
function begin(chain = [url, "https://elsewhere.test/"]) {
  const item = Object.assign(new EventEmitter(), {
    path: "",
    received: 0,
    cancel: vi.fn(() => void item.emit("done", {}, "cancelled")),
    getURL: () => chain.at(-1),
    getURLChain: () => chain,
    getReceivedBytes: () => item.received,
    getTotalBytes: () => 0,
    isPaused: () => false,
    setSavePath(path: string) {
      item.path = path;
    },
  });
  fake.session.emit("will-download", {}, item);
  return item;
}

test("files are saved beside one another, also those that begin together", async () => {
  await claim("a");
  const first = begin();
  await claim("b", "Photo.jpg");
  const second = begin();
  expect(first.path).toMatch(/Ulmera\/photo\.jpg$/);
  expect(second.path).toMatch(/Ulmera\/Photo \(1\)\.jpg$/);
  first.received = 5;
  first.emit("updated", {}, "progressing");
  first.emit("done", {}, "completed");
  expect(fake.told("download_progress")).toEqual([{ key: "a", received: 5, total: 0 }]);
  expect(fake.told("download_done")).toEqual([{ key: "a", state: "done", path: first.path }]);
  const long = `${"ё".repeat(200)}.pdf`;
  for (const name of ["archive.tar.gz", "archive.tar.gz", long]) {
    await fake.ask("save_file", { bytes: new Uint8Array(2), fileName: name });
  }
  expect(readdirSync(join(fake.host.userData, "downloads/Ulmera")).sort()).toEqual([
    "archive.tar (1).gz",
    "archive.tar.gz",
    `${"ё".repeat(113)}.pdf`,
  ]);
});

test("a page that begins anew while a file comes hears of its end", async () => {
  await claim("a");
  const item = begin();
  fake.webContents.isLoading.mockReturnValueOnce(true);
  item.emit("done", {}, "completed");
  expect(fake.told("download_done")).toEqual([]);
  fake.webContents.emit("did-finish-load");
  expect(fake.told("download_done")).toEqual([{ key: "a", state: "done", path: item.path }]);
});

test("a save always ends: given up, cut off, refused by the disk or never begun", async () => {
  await claim("given up");
  await fake.ask("download_cancel", { key: "given up" });
  expect(begin().cancel).toHaveBeenCalled();
  expect(fake.told("download_done")).toEqual([]);

  await claim("cancelled");
  begin();
  await fake.ask("download_cancel", { key: "cancelled" });
  await claim("cut off");
  begin().emit("updated", {}, "interrupted");
  await claim("never begun");
  vi.advanceTimersByTime(30_000);
  rmSync(join(fake.host.userData, "downloads"), { recursive: true });
  writeFileSync(join(fake.host.userData, "downloads"), "");
  await claim("no disk");
  begin();
  expect(fake.told("download_done")).toEqual([
    { key: "cancelled", state: "canceled" },
    { key: "cut off", state: "error" },
    { key: "never begun", state: "error" },
    { key: "no disk", state: "error" },
  ]);
  const secret = { url: "file:///etc/passwd", fileName: "a", key: "local" };
  await expect(fake.ask("download_to_folder", secret)).rejects.toThrow("Only web addresses");
  fake.host.mainWindow = null;
  await expect(claim("x")).rejects.toThrow("Download window is unavailable");
});

test.each([
  ["../../x.txt", "linux", "x.txt"],
  [".bashrc", "linux", "bashrc"],
  ["holiday\u202egpj.exe", "linux", "holidaygpj.exe"],
  [" . .\u0007x", "linux", "x"],
  ["...", "linux", "file"],
  ["", "linux", "file"],
  ["notes:today?.txt. ", "win32", "notes_today_.txt"],
  ["..\\..\\x.exe", "win32", "x.exe"],
  ["aux.c", "win32", "_aux.c"],
] as const)("%j on %s becomes %s", (name, platform, expected) => {
  expect(sanitizeFileName(name, platform)).toBe(expected);
});
