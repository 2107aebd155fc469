import type { MediaPolicy, ScreenTierPolicy, StreamTier } from "@proto/ulmera/v1/domain/call_pb";
import {
  activeCallSessionStore,
  screenTierStore,
  setScreenTier,
} from "@/derived/calls/call-session";
import { streamAudioStore } from "@/derived/calls/preferences";
import { screenShareEnabledStore } from "@/media/local-media";
import {
  type CaptureOptions,
  type LocalMediaParticipant,
  type MediaTrack,
  mediaRoomStore,
  trackOf,
} from "@/media/media-room";
import { pageLog } from "@/telemetry/page-log";
import {
  appAudioWish,
  isAudioOnlyStreamStore,
  startAppAudioCapture,
  stopAppAudioCapture,
  stopAppAudioWithoutPicture,
} from "./app-audio";
import { screenCaptureOptions, screenSharePublishOptions } from "./screen-options";
import { findGameSource } from "./screen-picker";
import { applyScreenTier, findScreenTier } from "./screen-tiers";

/** What the user does with a shared screen. Where nothing else is said, a failure reaches the caller. */

const chosenTier = (): ScreenTierPolicy | undefined =>
  findScreenTier(activeCallSessionStore.get()?.mediaPolicy, screenTierStore.get());

/** Begins to share or stops all that is streamed. */
export async function toggleScreenShare(local: LocalMediaParticipant): Promise<void> {
  if (isAudioOnlyStreamStore.get()) return stopAppAudioCapture();
  const isSharing = screenShareEnabledStore.get();
  const wish = appAudioWish();
  const tier = chosenTier();
  try {
    await local.setScreenShareEnabled(
      !isSharing,
      screenCaptureOptions(tier),
      screenSharePublishOptions(tier),
    );
  } catch (error) {
    if (!isSharing) await stopAppAudioWithoutPicture(wish);
    throw error;
  }
  if (isSharing) await stopAppAudioCapture();
}

/** The same wishes as the room would have when it asks the browser itself. */
function askForDisplay(capture: CaptureOptions): Promise<MediaStream> {
  const { width, height, frameRate } = capture.resolution ?? {};
  const video = width && height ? { width, height, frameRate } : true;
  return navigator.mediaDevices.getDisplayMedia({ ...capture, video });
}

/** Shows something else in place of what is shared. Who chooses nothing goes on as before. */
export async function changeStream(local: LocalMediaParticipant): Promise<void> {
  const wish = appAudioWish();
  const tier = chosenTier();
  const capture = screenCaptureOptions(tier);
  let stream: MediaStream;
  try {
    stream = await askForDisplay(capture);
  } catch {
    return stopAppAudioWithoutPicture(wish);
  }
  const [video] = stream.getVideoTracks();
  const [audio] = stream.getAudioTracks();
  if (mediaRoomStore.get()?.local !== local) {
    // The call has ended while the user chose.
    for (const track of stream.getTracks()) track.stop();
    return;
  }
  try {
    if (screenShareEnabledStore.get()) await local.setScreenShareEnabled(false);
    if (!video && !audio) return;
    // What the picker has started for the new window meanwhile goes on.
    void stopAppAudioCapture(wish);
    if (video) {
      video.contentHint = capture.contentHint ?? "";
      const options = screenSharePublishOptions(tier);
      await local.publishTrack(video, { ...options, source: "screen_share" });
    }
    if (audio) {
      const options = screenSharePublishOptions(undefined);
      await local.publishTrack(audio, {
        ...options,
        source: "screen_share_audio",
        isOfScreen: true,
      });
    }
  } catch (error) {
    // Nothing may go on capturing, nor may a picture stand still at the others when only its sound failed.
    for (const track of stream.getTracks()) track.stop();
    if (video) await local.unpublishTrack(video).catch(() => {});
    throw error;
  }
}

/** Counts for the next share, too. Never fails. */
export async function switchScreenTier(
  local: LocalMediaParticipant,
  policy: MediaPolicy,
  tier: StreamTier,
): Promise<void> {
  const chosen = findScreenTier(policy, tier);
  if (!chosen) return;
  setScreenTier(tier);
  const media = trackOf(local, "screen_share")?.media;
  try {
    if (media) await applyScreenTier(media, chosen);
  } catch (error) {
    const fields = { error: String(error), tier };
    pageLog("web", "warn", "[stream] quality switch failed", fields);
  }
}

/** Shares a running game with its sound; where its window isn't found the user is asked. */
export async function streamGame(local: LocalMediaParticipant, name: string): Promise<void> {
  const game = await findGameSource(name);
  const sharing = toggleScreenShare(local);
  if (game.found && game.hwnd !== undefined) {
    const startMuted = !streamAudioStore.get();
    void startAppAudioCapture(game.hwnd, game.title, { startMuted, isForPicture: true });
  }
  await sharing;
}

/** Lets the others hear the stream, or not. */
export async function setStreamAudio(track: MediaTrack, isOn: boolean): Promise<void> {
  streamAudioStore.set(isOn);
  await track.media?.setMuted(!isOn);
}
