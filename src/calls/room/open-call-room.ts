import { readCallResumeMuted, writeCallResumeMuted } from "@/derived/calls/call-resume";
import type { CallSession } from "@/derived/calls/call-session";
import type { Unsubscribe } from "@/lib/store/value-store";
import { micAwaitedStore, micEnabledStore } from "@/media/local-media";
import { disconnectReasons, isSending, type MediaRoom, mediaRoomStore } from "@/media/media-room";
import { playAtChosenVolumes } from "@/media/play-volumes";
import { loadPart } from "@/shell/stale-code";
import { pageLog } from "@/telemetry/page-log";
import { loadLibrary } from "./load-library";

/** What the service has told the page about its way into a room. */
export type RoomPass = Pick<CallSession, "livekitToken" | "livekitUrl" | "mediaPolicy">;

/** How a room ended for this page. */
export type RoomEnd = {
  /** See `disconnectReasons`. */
  readonly reason: number | null;
  /** Once it had let the page in. */
  readonly wasIn: boolean;
};

/** Begins to load what a room needs, while the service still answers. */
export function loadCallRoom(): void {
  loadLibrary().catch(() => {}); // Whoever opens a room tries again, and says what is wrong.
}

/**
 * Takes the page into a room until the function that comes back is called. The microphone is on, unless
 * it was off before a reload.
 * `onOut` hears that the room is over for this page, whoever ended it.
 */
export function openCallRoom(
  { livekitToken, livekitUrl, mediaPolicy }: RoomPass,
  onOut: (end: RoomEnd) => void,
): Unsubscribe {
  let room: MediaRoom | undefined;
  let isOver = false;
  let isOut = false;
  let wasIn = false;
  const goOut = (reason: number | null) => {
    if (!isOut) onOut({ reason, wasIn });
    isOut = true;
  };
  micAwaitedStore.set(!readCallResumeMuted());
  let stopNoting = micAwaitedStore.listen(() => writeCallResumeMuted(!micAwaitedStore.get()));
  const open = async () => {
    const { LiveRoom } = await loadPart(loadLibrary);
    // React looks at everything twice in development, and users change their minds.
    if (isOver) return;
    const live = new LiveRoom(mediaPolicy);
    room = live;
    live.listen((event) => {
      if (event.type === "connected") wasIn = true;
      if (event.type === "disconnected") goOut(event.reason);
    });
    playAtChosenVolumes();
    mediaRoomStore.set(live);
    await live.connect(livekitUrl, livekitToken);
    if (isOver) return;
    // Whoever has no microphone, or gives none, listens. The room has told of it.
    if (micAwaitedStore.get()) await live.startSpeaking().catch(() => {});
    if (isOver) return;
    stopNoting();
    micAwaitedStore.set(false);
    writeCallResumeMuted(!isSending(live.local, "microphone"));
    stopNoting = micEnabledStore.listen((isOn) => writeCallResumeMuted(!isOn));
  };
  open().catch((error) => {
    if (isOver) return;
    pageLog("web", "warn", "[call-room] no way into the room", { error: String(error) });
    // A page that is loaded anew gives up by itself, and must find its call afterwards.
    const isOwnDoing = (error as { reasonName?: string }).reasonName === "Cancelled";
    goOut(isOwnDoing ? disconnectReasons.clientInitiated : disconnectReasons.connectionTimeout);
  });
  return () => {
    isOver = true;
    stopNoting();
    micAwaitedStore.set(false);
    if (!room) return;
    if (mediaRoomStore.get() === room) mediaRoomStore.set(null);
    void room.disconnect();
  };
}
