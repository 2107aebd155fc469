import { attachmentObjectUrl, isImage, isVideo } from "./attachment";
import { pictureSizeOf } from "./picture-size";

export type Thumbnail = {
  url: string;
  /** Width by height, once it is known. */
  ratio?: number;
};

const frameAtSeconds = 0.05;
const longestSide = 288;
const quality = 0.72;

/** Null when the browser can't show it after all. */
type OnLoad = (thumbnail: Thumbnail | null) => void;

/** Calls back with the picture of a file, and again when more of it is known; until it is ended. */
export function loadThumbnail(file: File, onLoad: OnLoad): () => void {
  if (isImage(file)) return measurePicture(file, onLoad);
  return isVideo(file) ? captureFrame(attachmentObjectUrl(file), onLoad) : () => {};
}

function measurePicture(file: File, onLoad: OnLoad): () => void {
  const url = attachmentObjectUrl(file);
  let isEnded = false;
  onLoad({ url });
  void pictureSizeOf(file).then((size) => {
    if (isEnded) return;
    if (!size) onLoad(null);
    else if (size.height > 0) onLoad({ url, ratio: size.width / size.height });
  });
  return () => {
    isEnded = true;
  };
}

function captureFrame(url: string, onLoad: OnLoad): () => void {
  const video = document.createElement("video");
  video.muted = true;
  video.preload = "metadata";
  video.onloadeddata = () => {
    video.currentTime = frameAtSeconds;
  };
  video.onseeked = () => {
    const { videoWidth, videoHeight } = video;
    const scale = Math.min(1, longestSide / Math.max(videoWidth, videoHeight || 1));
    const canvas = document.createElement("canvas");
    canvas.width = Math.max(1, Math.round(videoWidth * scale));
    canvas.height = Math.max(1, Math.round(videoHeight * scale));
    canvas.getContext("2d")?.drawImage(video, 0, 0, canvas.width, canvas.height);
    const ratio = videoHeight > 0 ? videoWidth / videoHeight : undefined;
    onLoad({ url: canvas.toDataURL("image/jpeg", quality), ratio });
    end();
  };
  video.src = url;
  const end = () => {
    video.onloadeddata = null;
    video.onseeked = null;
    // Gives the decoder back.
    video.removeAttribute("src");
    video.load();
  };
  return end;
}
