import type { GameSource, ScreenSource } from "@/lib/desktop-channels";
import { isRecord } from "@/lib/is-record";
import { type Host, liveWindow } from "../context";
import { handleIpc, isFromPage, tellPages } from "../messages";
import type { Asker } from "../toolkit/types/messages";
import type { CaptureSource } from "../toolkit/types/session";

type Answer = (streams: { video?: CaptureSource; audio?: "loopback" }) => void;

const refreshMs = 5000;
/** As large as the tiles of the picker: larger ones slow down a share that is running. */
const pictured = { width: 480, height: 480 };
const unpictured = { width: 1, height: 1 };

/** Decides what a page gets to see when it asks for a screen. */
class ScreenCapture {
  readonly #host: Host;
  readonly #isAppAudioSupported: () => boolean;
  /** A game's window that the next request gets without asking. */
  #pendingScreenSource: CaptureSource | null = null;

  constructor(host: Host, isAppAudioSupported: () => boolean) {
    this.#host = host;
    this.#isAppAudioSupported = isAppAudioSupported;
  }

  async answer(origin: string, answer: Answer): Promise<void> {
    const { log } = this.#host;
    const prepared = this.#pendingScreenSource;
    if (prepared) {
      this.#pendingScreenSource = null;
      // The page sends the game's own sound: the system's would be heard twice.
      this.#give(answer, { video: prepared });
      return;
    }
    log("runtime", "info", `Screen sharing request received from: ${origin}`);
    if (process.platform === "linux") await this.#askSystem(answer);
    else this.#askPage(answer);
  }

  /** Finds the window of a game for the next request. */
  async findGame(name: unknown): Promise<GameSource> {
    const { log } = this.#host;
    const target = typeof name === "string" ? name.trim().toLowerCase() : "";
    if (!target) return { found: false };
    try {
      const sources = (await this.#findAll()).map((source) => ({
        source,
        title: source.name.trim().toLowerCase(),
      }));
      const match =
        sources.find(({ title }) => title === target) ??
        // A window without a name would be part of every other name.
        sources.find(({ title }) => title && (title.includes(target) || target.includes(title)));
      if (!match) {
        log("runtime", "info", "stream-game-source: no source matched");
        return { found: false };
      }
      const { source } = match;
      this.#pendingScreenSource = source;
      log("runtime", "info", "stream-game-source: matched", { sourceId: source.id });
      return { found: true, sourceId: source.id, name: source.name };
    } catch (error) {
      log("runtime", "warn", `stream-game-source failed: ${error}`);
      return { found: false };
    }
  }

  /** For the picker: screens first, then windows. */
  async #picture(): Promise<CaptureSource[]> {
    const { desktopCapturer } = this.#host.toolkit;
    const lists = await Promise.all(
      (["screen", "window"] as const).map((type) =>
        desktopCapturer.getSources({ types: [type], thumbnailSize: pictured }),
      ),
    );
    return lists.flat();
  }

  /** For their names only, and at once: each question may show a dialog of the system. */
  async #findAll(): Promise<CaptureSource[]> {
    const sources = await this.#host.toolkit.desktopCapturer.getSources({
      types: ["screen", "window"],
      thumbnailSize: unpictured,
    });
    return sources.sort((a, b) => Number(isScreen(b)) - Number(isScreen(a)));
  }

  #discardMediaRequest(answer: Answer): void {
    this.#answer(answer, {}, "discarding a media request");
  }

  #give(answer: Answer, streams: Parameters<Answer>[0]): void {
    this.#answer(answer, streams, "answering a media request");
  }

  /** Electron throws at a refusal, and when the page has gone. A second answer would be worse. */
  #answer(answer: Answer, streams: Parameters<Answer>[0], doing: string): void {
    try {
      answer(streams);
    } catch (error) {
      this.#host.log("runtime", "warn", `Handled exception while ${doing}: ${error}`);
    }
  }

  /** The desktop shows its own list there, and answers with what was chosen. */
  async #askSystem(answer: Answer): Promise<void> {
    const { log } = this.#host;
    try {
      const [source] = await this.#findAll();
      if (source) {
        log("runtime", "info", "Source selected via native portal", { sourceId: source.id });
        return this.#give(answer, { video: source });
      }
      log("runtime", "info", "Native portal cancelled or no sources found");
    } catch (error) {
      const message = `Native getSources was likely cancelled or failed: ${error}`;
      log("runtime", "warn", message);
    }
    this.#discardMediaRequest(answer);
  }

  #askPage(answer: Answer): void {
    const { toolkit, log } = this.#host;
    const window = liveWindow(this.#host);
    let current: CaptureSource[] | null = null;
    let isOver = false;
    const sendSources = async () => {
      if (!window || window.isDestroyed()) return refuse();
      try {
        const sources = await this.#picture();
        // One that was on its way when the user chose would open the picker again.
        if (isOver) return;
        current = sources;
        tellPages(this.#host, "show-screen-picker", sources.map(described));
      } catch (error) {
        log("runtime", "error", `Error getting sources: ${error}`);
        // Nothing to choose from was ever shown, so no choice would come: macOS wants to be asked first.
        if (!current) refuse();
      }
    };
    const end = () => {
      isOver = true;
      clearInterval(refresh);
      toolkit.ipcMain.removeListener("screen-picker-selected", onSelected);
      if (!window?.isDestroyed()) window?.webContents.removeListener("did-finish-load", refuse);
    };
    const refuse = () => {
      if (isOver) return;
      end();
      this.#discardMediaRequest(answer);
    };
    const onSelected = (asker: Asker, selection: unknown) => {
      if (isOver || !isFromPage(this.#host, asker)) return;
      end();
      void this.#choose(selection, current ?? [], answer);
    };
    const refresh = setInterval(() => void sendSources(), refreshMs);
    toolkit.ipcMain.on("screen-picker-selected", onSelected);
    // A page that begins anew no longer waits, and would take the next one's choice.
    window?.webContents.on("did-finish-load", refuse);
    void sendSources();
  }

  async #choose(selection: unknown, current: CaptureSource[], answer: Answer): Promise<void> {
    const { log } = this.#host;
    const told = isRecord(selection) ? selection : {};
    // What is no text chooses nothing, and might not even be printed.
    const [sourceId, audioMode, kind] = [told.sourceId, told.audioMode, told.kind].map((value) =>
      typeof value === "string" ? value : undefined,
    );
    log(
      "runtime",
      "info",
      `Received screen-picker-selected with id: ${sourceId} audioMode: ${audioMode} kind: ${kind ?? "n/a"}`,
    );
    if (!sourceId) {
      log("runtime", "info", "Screen sharing cancelled by user");
      return this.#discardMediaRequest(answer);
    }
    try {
      const isAppAudio = audioMode === "app" && kind === "window" && this.#isAppAudioSupported();
      const hasLoopback = (audioMode === "app" || audioMode === "system") && !isAppAudio;
      const give = (video: CaptureSource) =>
        this.#give(answer, { video, ...(hasLoopback && { audio: "loopback" }) });
      const known = current.find(({ id }) => id === sourceId);
      if (known) {
        log("runtime", "info", "Source selected", { sourceId });
        return give(known);
      }
      const found = (await this.#findAll()).find(({ id }) => id === sourceId);
      if (found) return give(found);
      log("runtime", "error", "Selected source not found");
    } catch (error) {
      log("runtime", "error", `Error fetching source for callback: ${error}`);
    }
    this.#discardMediaRequest(answer);
  }
}

const isScreen = ({ id }: CaptureSource): boolean => id.startsWith("screen:");

const described = (source: CaptureSource): ScreenSource => ({
  id: source.id,
  name: source.name,
  thumbnail: source.thumbnail.toDataURL(),
  kind: isScreen(source) ? "screen" : "window",
});

/** Gives the function that lets pages share; it waits for the toolkit to be ready. */
export function offerScreenCapture(host: Host, isAppAudioSupported: () => boolean): () => void {
  const capture = new ScreenCapture(host, isAppAudioSupported);
  handleIpc(host, "stream-game-source", (name) => capture.findGame(name));
  return () =>
    host.toolkit.session.defaultSession.setDisplayMediaRequestHandler(
      ({ securityOrigin }, answer) => void capture.answer(securityOrigin, answer),
    );
}
