import type { PreparedMedia } from "@/client/queue/pending-message";
import {
  attachmentObjectUrl,
  type ComposerAttachment,
  isAudio,
  isImage,
  isVideo,
  pictureSizeOf,
} from "@/composer/attachments/entry";
import { probeAudioDuration, probeVideoMetadata, type VideoFacts } from "./media-probes";

/** As long as the file lives: the editor knows more of its videos than they say. */
const knownFacts = new WeakMap<File, VideoFacts>();

export const rememberVideoFacts = (file: File, facts: VideoFacts): void =>
  void knownFacts.set(file, facts);

async function videoFactsOf(file: File): Promise<VideoFacts | undefined> {
  const facts = knownFacts.get(file) ?? (await probeVideoMetadata(file));
  if (facts) knownFacts.set(file, facts);
  return facts;
}

/** Without an answer the service looks at the picture itself. Drawings may have no size of their own. */
async function imageSizeOf(file: File): Promise<PreparedMedia["image"]> {
  if (file.type.startsWith("image/svg")) return undefined;
  return (await pictureSizeOf(file)) ?? undefined;
}

/** An attachment as it is sent. What can't be found out about a file is left out. */
export async function prepareMediaItem({
  file,
  asDocument,
}: ComposerAttachment): Promise<PreparedMedia> {
  const base = {
    blob: file,
    mime: (file.type || "application/octet-stream").split(";", 1)[0] ?? "",
    fileName: file.name,
  };
  if (asDocument) return { ...base, kind: "file" };
  if (isImage(file)) {
    const [image, localUrl] = [await imageSizeOf(file), attachmentObjectUrl(file)];
    return { ...base, kind: "photo", image, localUrl };
  }
  if (isVideo(file)) {
    const { width, height, durationS = 0, muted = false } = (await videoFactsOf(file)) ?? {};
    return {
      ...base,
      kind: "video",
      image: width && height ? { width, height } : undefined,
      video: { durationSeconds: durationS, nosound: muted },
      localUrl: attachmentObjectUrl(file),
    };
  }
  if (isAudio(file)) {
    const audio = { durationSeconds: await probeAudioDuration(file), isVoice: false };
    return { ...base, kind: "audio", audio };
  }
  return { ...base, kind: "file" };
}
