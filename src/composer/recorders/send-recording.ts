import type { UlmeraClient } from "@/client/current-client";
import type { UploadInput } from "@/client/zones/media-zone";
import type { SendParams } from "@/client/zones/timeline/sending";
import { unsavedUntilDone } from "@/lib/unsaved-work";
import { uuidToString } from "@/schema/ids";
import { uiSounds } from "@/shell/ui-sounds";
import { pageLog } from "@/telemetry/page-log";
import { packWaveform5Bit } from "@/text/waveform";
import { toastError } from "@/ui/overlays/toast-error";
import { withoutParameters } from "./recording-types";
import type { VideoNote } from "./video-note-recording";
import type { VoiceDraft } from "./voice-recording";

type Sender = Pick<UlmeraClient, "media" | "timeline">;

/** Where a recording goes and what it answers. */
export type RecordingTarget = Omit<SendParams<{ timelineId: string }>, "fileIds">;

/** Stores a file and sends it. The message appears once the service has the file. */
async function send(client: Sender, file: UploadInput, target: RecordingTarget): Promise<void> {
  const fileId = uuidToString((await unsavedUntilDone(client.media.upload(file))).id);
  if (!fileId) return;
  await client.timeline.send({ ...target, fileIds: [fileId] });
  uiSounds.messageSent.play();
}

/** Resolves to false when it failed: the user is told, and the draft is still good for another try. */
export async function sendVoiceMessage(
  client: Sender,
  draft: VoiceDraft,
  target: RecordingTarget,
): Promise<boolean> {
  const { file, durationSeconds, waveform } = draft;
  const audio = { durationSeconds, isVoice: true, waveform: packWaveform5Bit(waveform) };
  const mime = withoutParameters(file.type || "audio/webm");
  try {
    await send(client, { blob: file, mime, fileName: file.name, audio }, target);
    URL.revokeObjectURL(draft.url);
    return true;
  } catch (error) {
    pageLog("web", "error", "[Composer] voice send failed", { error: String(error) });
    toastError("ulmera.middle.bubble.failedReasons.generic", error);
    return false;
  }
}

const VIDEO_NOTE_UPLOAD_PX = 384;

/** Sends a round video. A failure is told to the user, and the note is lost. */
export async function sendVideoNote(
  client: Sender,
  { blob, mime, durationSeconds }: VideoNote,
  target: RecordingTarget,
): Promise<void> {
  const fileName = `video-note-${Date.now()}.${mime.split("/")[1] || "webm"}`;
  const image = { width: VIDEO_NOTE_UPLOAD_PX, height: VIDEO_NOTE_UPLOAD_PX };
  const video = { durationSeconds, isRound: true };
  try {
    await send(client, { blob, mime, fileName, image, video }, target);
  } catch (error) {
    pageLog("web", "error", "[Composer] video note send failed", { error: String(error) });
    toastError("ulmera.middle.composer.videoNoteFailed", error);
  }
}
