import type { AudioStreamFormat } from "@/lib/desktop-channels";
import { once } from "@/lib/once";
import { OneByOne } from "@/lib/one-by-one";
import { derived } from "@/lib/store/derived";
import { type Readable, ValueStore } from "@/lib/store/value-store";
import { screenShareEnabledStore } from "@/media/local-media";
import type { MediaTrack } from "@/media/media-room";
import { invokeDesktop } from "@/telemetry/invoke-desktop";
import { pageLog } from "@/telemetry/page-log";
import { whenStreamEnds } from "./app-audio-end";
import { type AppAudioGraph, createAppAudioGraph } from "./app-audio-graph";
import { type AppAudioController, appAudioController } from "./app-audio-room";

/**
 * The sound of one program, streamed into the call: the desktop host captures it, and the page plays
 * what comes into a track of the room.
 *
 *     idle → starting (the host and the room are asked) → published → idle
 *
 * Only the newest wish counts, be it a start or a stop: an older start that comes back from waiting
 * lets go of what it has built and publishes nothing.
 */
let newestWish = 0;

/** The newest wish belongs to a shared picture and has no sense without it. */
let isForPicture = false;

type Capture = {
  readonly controller: AppAudioController;
  readonly graph: AppAudioGraph;
  readonly track: MediaStreamTrack;
  stopFollowing: () => void;
};

let capture: Capture | null = null;

const isActive = new ValueStore(false);
/** The sound of a program is in the call. */
export const appAudioActiveStore: Readable<boolean> = isActive;
/** The user shares a screen or the sound of a program. */
export const isStreamingStore = derived(() => screenShareEnabledStore.get() || isActive.get());
export const isAudioOnlyStreamStore = derived(
  () => isActive.get() && !screenShareEnabledStore.get(),
);

const log = (level: "info" | "warn", message: string, fields?: object) =>
  pageLog("app-audio", level, message, fields);
const warn = (message: string, error?: unknown) =>
  log("warn", message, error === undefined ? undefined : { error: String(error) });

/** Whether the desktop host can capture a single program. */
export const checkAppAudioSupport = once(async (): Promise<boolean> => {
  try {
    return (await invokeDesktop("is-app-audio-supported")) === true;
  } catch {
    return false;
  }
});

/** The number of a window in the id of what can be shared; a screen has none. */
export function windowHandleFromSourceId(sourceId: string): number | undefined {
  const digits = /^window:(\d+):/.exec(sourceId)?.[1];
  return digits === undefined ? undefined : Number(digits);
}

/** A stop that overtook a start would leave its capture running. */
const hostRequests = new OneByOne();

async function startOnHost(candidate: number, name: string): Promise<AudioStreamFormat | null> {
  try {
    const start = () => invokeDesktop("start-app-audio", { candidate, name });
    return (await hostRequests.run(start)) ?? null;
  } catch (error) {
    warn("start failed", error);
    return null;
  }
}

async function silence(): Promise<void> {
  const ending = capture;
  capture = null;
  isActive.set(false);
  void (ending?.controller ?? appAudioController())?.setMetadata(null);
  ending?.stopFollowing();
  ending?.graph.disconnect();
  if (ending) await ending.controller.unpublish(ending.track);
  // The host may be gone, or there is none.
  await hostRequests.run(() => invokeDesktop("stop-app-audio")).catch(() => {});
  await ending?.graph.close();
}

/** Names the newest wish: whoever remembers it can tell later whether there has been another. */
export const appAudioWish = (): number => newestWish;

/** Ends what is streamed or about to be. Given an older wish it does nothing: others came after it. */
export async function stopAppAudioCapture(wish = newestWish): Promise<void> {
  if (wish !== newestWish) return;
  newestWish++;
  isForPicture = false;
  await silence();
}

/** The picture didn't come after all: what was to sound with it has no sense. */
export async function stopAppAudioWithoutPicture(wishBefore: number): Promise<void> {
  if (isForPicture && wishBefore !== newestWish) await stopAppAudioCapture();
}

type StartOptions = {
  startMuted?: boolean;
  /** It belongs to a picture that is shared at the same time. */
  isForPicture?: boolean;
};

/** Streams what the program of a window plays, in place of what was streamed before. Never fails. */
export async function startAppAudioCapture(
  windowHandle: number,
  title: string,
  options: StartOptions = {},
): Promise<void> {
  const wish = ++newestWish;
  isForPicture = options.isForPicture ?? false;
  const isWanted = () => wish === newestWish;
  if (!(await checkAppAudioSupport()) || !isWanted()) return;
  const controller = appAudioController();
  if (!controller) return warn("no controller registered");
  await silence();
  if (!isWanted()) return;
  const format = await startOnHost(windowHandle, title);
  if (!isWanted()) return;
  if (!format?.sampleRate) return warn("no sampleRate — activation likely failed");
  try {
    const published = await publish(controller, format, isWanted);
    if (!published) return await stopAppAudioCapture(wish);
    if (options.startMuted) await published.media?.setMuted(true);
    log("info", "published app audio track", {
      sampleRate: format.sampleRate,
      muted: options.startMuted ?? false,
    });
    await setWindowAppInfo(windowHandle, title, isWanted);
  } catch (error) {
    warn("setup failed", error);
    await stopAppAudioCapture(wish);
  }
}

/** Gives nothing when that failed, or when nobody wants it any more. */
async function publish(
  controller: AppAudioController,
  format: AudioStreamFormat,
  isWanted: () => boolean,
): Promise<MediaTrack | null> {
  const graph = await createAppAudioGraph(format);
  const { track } = graph;
  if (!isWanted() || !track) {
    graph.disconnect();
    await graph.close();
    if (!track) warn("no audio track from destination");
    return null;
  }
  log("info", "[DIAG] per-app track format", {
    requestedRate: format.sampleRate,
    ctxSampleRate: graph.sampleRate,
    destChannelCount: graph.channels,
    trackSettings: track.getSettings(),
  });
  capture = { controller, graph, track, stopFollowing: whenStreamEnds(stopAppAudioCapture) };
  const published = await controller.publish(track);
  if (!published) {
    warn("publish returned no handle");
    return null;
  }
  if (!isWanted()) {
    // Whoever stopped it found nothing to take back yet.
    await controller.unpublish(track);
    return null;
  }
  isActive.set(true);
  return published;
}

/** Tells the others which program they hear. */
export async function setWindowAppInfo(
  hwnd: number,
  title: string,
  isWanted = () => true,
): Promise<void> {
  const controller = appAudioController();
  if (!controller) return;
  try {
    const info = await invokeDesktop("get-window-app-info", { hwnd, title });
    if (!isWanted()) return;
    await controller.setMetadata({ title, icon: info?.icon ?? "", pid: info?.pid ?? null });
  } catch (error) {
    warn("get-window-app-info failed", error);
  }
}
