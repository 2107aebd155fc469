/*
 * Saves files for the pages into one folder, either from bytes a page hands over or from a web
 * address that the toolkit downloads. An address first becomes a claim in a map, and one listener
 * on the session matches each beginning download to its claim by that address. From then on the
 * download is tracked by the page's key until it ends. Both ways look at one set of reserved
 * paths, so a name promised to a running download isn't given out again. The listener and the
 * claim must be in place before the toolkit is told to download.
 */
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { HostNews, SaveState } from "@/lib/desktop-channels";
import { isRecord } from "@/lib/is-record";
import type { DesktopOperation } from "@/telemetry/host/types";
import { type Host, liveWindow } from "../context";
import { readPrefs, writePrefs } from "../data/prefs";
import { handleIpc } from "../messages";
import type { Download } from "../toolkit/types/session";
import { sendWhenReady } from "../window/links";
import { sameFile, uniquePath } from "./file-names";

/*
 * claimed (the page asked) → running (the toolkit has begun) → finished, and the page is told.
 * A claim that is given up ends without a word; one that no download takes ends as an error.
 */

type Claim = {
  readonly key: string;
  readonly fileName: string;
  readonly operation: DesktopOperation;
  /**
   * Has to be cleared when the claim leaves the map early, or it would report an error for a
   * download that has begun or was given up.
   */
  readonly timer: NodeJS.Timeout;
};
type Running = { readonly item: Download; state: string; readonly path: string };

/**
 * Counts from the request to the moment the toolkit begins; a download that is running has no
 * limit here.
 */
const longestClaimMs = 30_000;

const defaultDownloadsDir = ({ toolkit }: Host) => join(toolkit.app.getPath("downloads"), "Ulmera");

/** Where files are saved. There from the moment somebody asks. */
function ulmeraDownloadsDir(host: Host): string {
  // An empty setting counts as none, which is how reset_download_dir gets back to the default.
  const folder = readPrefs(host).downloadDir || defaultDownloadsDir(host);
  mkdirSync(folder, { recursive: true });
  return folder;
}

/**
 * Claims are stored and looked up in this form, as one address can be written in several ways: a
 * host in capitals becomes small, a bare host gains its final slash. What can't be parsed stays as
 * it is.
 */
const normal = (url: string) => (URL.canParse(url) ? new URL(url).href : url);

/**
 * A missing or null field becomes an empty text and the number 5 becomes "5"; data that is no
 * record throws.
 */
function textsOf<Key extends string>(data: unknown, ...keys: Key[]): Record<Key, string> {
  if (!isRecord(data)) throw new Error("A record was expected.");
  return Object.fromEntries(keys.map((key) => [key, String(data[key] ?? "")])) as Record<
    Key,
    string
  >;
}

/** Saves files without asking where, and never over another one. */
class Downloads {
  readonly #host: Host;
  /**
   * By normalized address, so one address has at most one claim.
   */
  readonly #pending = new Map<string, Claim>();
  /**
   * By the page's key, unlike the claims.
   */
  readonly #running = new Map<string, Running>();
  /** Paths that have been given away and have no file yet, as `sameFile` has them. */
  readonly #taken = new Set<string>();
  /**
   * Never goes back to false: a second listener would find the claim already taken by the first
   * and cancel the download.
   */
  #isWatching = false;

  constructor(host: Host) {
    this.#host = host;
    host.telemetry.state("desktop.downloads", () => ({
      pending: this.#pending.size,
      active: this.#running.size,
      items: [...this.#running.values()].map(({ item, state }) => ({
        state,
        received: item.getReceivedBytes(),
        total: item.getTotalBytes(),
        paused: item.isPaused(),
      })),
    }));
  }

  /**
   * Returns as soon as the toolkit has been asked; the outcome follows as a download_done message.
   * When it throws, no claim is left behind.
   */
  download(url: string, fileName: string, key: string): void {
    // Whatever else has an address is no file of the service's.
    if (!/^https?:\/\//i.test(url)) throw new Error("Only web addresses are downloaded");
    this.#attachWillDownload();
    const operation = this.#host.telemetry.start("desktop.download");
    const address = normal(url);
    // The older claim's timer must go too: it deletes by address and would take the new claim with
    // it.
    this.#giveUp(address);
    const timer = setTimeout(() => {
      this.#pending.delete(address);
      operation.end(new Error("Native download never began"));
      this.#tell({ key, state: "error" });
    }, longestClaimMs);
    // A waiting claim alone doesn't keep the process alive.
    timer.unref();
    this.#pending.set(address, { key, fileName, operation, timer });
    try {
      const window = liveWindow(this.#host);
      if (!window) throw new Error("Download window is unavailable");
      window.webContents.downloadURL(url);
    } catch (error) {
      // The caller learns of the failure from the throw, so the timer must not send an error as
      // well.
      clearTimeout(timer);
      this.#pending.delete(address);
      operation.end(error);
      throw error;
    }
  }

  cancel(key: string): void {
    for (const [address, claim] of this.#pending) if (claim.key === key) this.#giveUp(address);
    // Only asks the toolkit to stop; the "done" event then clears the maps and tells the page.
    this.#running.get(key)?.item.cancel();
  }

  save(bytes: Uint8Array, fileName: string): string {
    // Nothing is reserved here, since choosing the path and writing the file happen in one
    // synchronous stretch.
    const path = uniquePath(ulmeraDownloadsDir(this.#host), fileName, this.#taken);
    writeFileSync(path, bytes);
    return path;
  }

  #giveUp(address: string): void {
    const claim = this.#pending.get(address);
    if (!claim) return;
    this.#pending.delete(address);
    clearTimeout(claim.timer);
    claim.operation.end(undefined, true);
  }

  #tell(news: HostNews["download_done"]): void {
    sendWhenReady(this.#host, "download_done", news);
  }

  #attachWillDownload(): void {
    if (this.#isWatching) return;
    this.#isWatching = true;
    this.#host.toolkit.session.defaultSession.on("will-download", (_event, item) => {
      // The address that was asked for, wherever it has led since.
      const address = normal(item.getURLChain()[0] ?? item.getURL());
      const claim = this.#pending.get(address);
      if (!claim) {
        // Also stops a download whose claim has run out or was given up before it began.
        item.cancel();
        return;
      }
      this.#pending.delete(address);
      clearTimeout(claim.timer);
      this.#follow(item, claim);
    });
  }

  #follow(item: Download, { key, fileName, operation }: Claim): void {
    let path: string;
    try {
      path = uniquePath(ulmeraDownloadsDir(this.#host), fileName, this.#taken);
      // Must happen while "will-download" is being handled; with a path set, the toolkit doesn't
      // ask the user for one.
      item.setSavePath(path);
    } catch (error) {
      operation.end(error);
      item.cancel();
      this.#tell({ key, state: "error" });
      return;
    }
    // Until the file exists, the disk can't show that the name is gone: a second "a.jpg" begun
    // meanwhile becomes "a (1).jpg".
    this.#taken.add(sameFile(path));
    const running: Running = { item, state: "progressing", path };
    this.#running.set(key, running);
    // The first ending wins, so the page hears of one outcome even if more events follow.
    let isOver = false;
    const end = (state: SaveState, error?: Error) => {
      if (isOver) return;
      isOver = true;
      this.#taken.delete(sameFile(path));
      // A later download may hold the same key by now, and its entry must stay.
      if (this.#running.get(key) === running) this.#running.delete(key);
      operation.end(error, state === "canceled");
      this.#tell({ key, state, ...(state === "done" && { path }) });
    };
    // The highest count so far. After 100, 80 and 120 bytes the telemetry hears of 100 and 120,
    // while the page is sent all three.
    let told = 0;
    item.on("updated", (_event, state) => {
      running.state = state;
      const [received, total] = [item.getReceivedBytes(), item.getTotalBytes()];
      if (state === "interrupted") {
        // It could go on later, but nobody is there to ask for it: the user saves the file again.
        end("error", new Error("Native download interrupted"));
        // Comes after end(), or the "done" event of this cancel could report the error as a
        // cancellation.
        item.cancel();
        return;
      }
      if (received > told) operation.progress({ received, total });
      told = Math.max(told, received);
      const progress: HostNews["download_progress"] = { key, received, total };
      liveWindow(this.#host)?.webContents.send("download_progress", progress);
    });
    item.once("done", (_event, state) => {
      if (state === "completed") end("done");
      else if (state === "cancelled") end("canceled");
      else end("error", new Error(`Native download ${state}`));
    });
  }
}

export function offerDownloads(host: Host): void {
  const { shell, dialog, BrowserWindow } = host.toolkit;
  const downloads = new Downloads(host);
  handleIpc(host, "save_file", (data) => {
    const { fileName } = textsOf(data, "fileName");
    // textsOf has already refused anything but a record; this check gives the field a type.
    const bytes = isRecord(data) ? data.bytes : undefined;
    if (!(bytes instanceof Uint8Array)) throw new Error("save_file needs bytes");
    return { path: downloads.save(bytes, fileName) };
  });
  handleIpc(host, "download_to_folder", (data) => {
    const { url, fileName, key } = textsOf(data, "url", "fileName", "key");
    downloads.download(url, fileName, key);
  });
  handleIpc(host, "download_cancel", (data) => downloads.cancel(textsOf(data, "key").key));
  handleIpc(host, "reveal_in_folder", (path) => {
    if (typeof path === "string") shell.showItemInFolder(path);
  });
  handleIpc(host, "path_exists", (path) => typeof path === "string" && existsSync(path));
  handleIpc(host, "get_download_dir", () => ulmeraDownloadsDir(host));
  handleIpc(host, "reset_download_dir", () => {
    writePrefs(host, { downloadDir: "" });
    return ulmeraDownloadsDir(host);
  });
  handleIpc(host, "choose_download_dir", async () => {
    const parent = BrowserWindow.getFocusedWindow() ?? BrowserWindow.getAllWindows()[0];
    const options = { properties: ["openDirectory" as const, "createDirectory" as const] };
    const { canceled, filePaths } = await (parent
      ? dialog.showOpenDialog(parent, options)
      : dialog.showOpenDialog(options));
    const [downloadDir] = filePaths;
    // On null the page knows that the folder stays as it was.
    if (canceled || !downloadDir) return null;
    writePrefs(host, { downloadDir });
    return downloadDir;
  });
}
