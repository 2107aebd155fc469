import type { LocalMediaParticipant, MediaTrack } from "@/media/media-room";
import { mediaRoomStore } from "@/media/media-room";
import { CallAttribute } from "@/schema/call-media";
import { pageLog } from "@/telemetry/page-log";
import { SCREEN_SHARE_AUDIO_PUBLISH } from "./screen-options";

/** The program whose sound is streamed, as the others see it. */
export type AppAudioMetadata = {
  readonly title: string;
  /** A PNG in base64. */
  readonly icon: string;
  readonly pid: number | null;
};

/** What the sound of a program needs of the room that it plays into. */
export type AppAudioController = {
  publish(track: MediaStreamTrack): Promise<MediaTrack | null>;
  unpublish(track: MediaStreamTrack): Promise<void>;
  setMetadata(metadata: AppAudioMetadata | null): Promise<void>;
};

const warn = (message: string, error: unknown) =>
  pageLog("app-audio", "warn", message, { error: String(error) });

const controllerOf = (local: LocalMediaParticipant): AppAudioController => ({
  async publish(track) {
    const audio = local.tracks.get().filter(({ kind }) => kind === "audio");
    pageLog("app-audio", "info", "[DIAG] audio tracks before per-app publish", {
      count: audio.length,
      tracks: audio.map(({ source, kind, media }) => ({
        source,
        kind,
        settings: media?.mediaStreamTrack.getSettings(),
      })),
      added: { source: "screen_share_audio", settings: track.getSettings() },
    });
    try {
      const options = { ...SCREEN_SHARE_AUDIO_PUBLISH, source: "screen_share_audio" } as const;
      return await local.publishTrack(track, options);
    } catch (error) {
      warn("publishTrack failed", error);
      return null;
    }
  },
  async unpublish(track) {
    // It may be gone with the room.
    await local.unpublishTrack(track).catch(() => {});
  },
  async setMetadata(metadata) {
    try {
      await local.setAttributes({
        [CallAttribute.appTitle]: metadata?.title ?? "",
        [CallAttribute.appIcon]: metadata?.icon ?? "",
        [CallAttribute.appPid]: metadata?.pid?.toString() ?? "",
      });
    } catch (error) {
      warn("setAttributes (appAudio) failed", error);
    }
  },
});

/** Of the room that the page is in. */
export function appAudioController(): AppAudioController | null {
  const room = mediaRoomStore.get();
  return room && controllerOf(room.local);
}
