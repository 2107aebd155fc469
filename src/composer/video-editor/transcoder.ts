import wasmURL from "@ffmpeg/core/wasm?url";
import coreURL from "@ffmpeg/core?url";
import { FFmpeg } from "@ffmpeg/ffmpeg";
import classWorkerURL from "@ffmpeg/ffmpeg/worker?worker&url";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { pageLog } from "@/telemetry/page-log";

let loading: Promise<FFmpeg> | null = null;

/** The page's one transcoder. It is large and loads with the first call; a failed load is retried. */
export function loadTranscoder(): Promise<FFmpeg> {
  loading ??= load().catch((error: unknown) => {
    loading = null;
    pageLog("web", "error", "[ffmpeg] load failed", { error: String(error), coreURL, wasmURL });
    throw error;
  });
  return loading;
}

/** Ends a transcoder that broke down in the middle of its work; the next call loads another. */
export function dropTranscoder(transcoder: FFmpeg): void {
  transcoder.terminate();
  loading = null;
}

async function load(): Promise<FFmpeg> {
  const operation = appTelemetry.operation("media.ffmpeg.load");
  const transcoder = new FFmpeg();
  try {
    const urls = { classWorkerURL: absolute(classWorkerURL), coreURL: absolute(coreURL) };
    await Promise.race([
      transcoder.load({ ...urls, wasmURL: absolute(wasmURL) }),
      failsWithout(urls.classWorkerURL),
    ]);
    operation.end();
    return transcoder;
  } catch (error) {
    transcoder.terminate();
    operation.end(error);
    throw error;
  }
}

/** The worker has another address than the page: relative ones would lead elsewhere. */
const absolute = (url: string) => new URL(url, document.baseURI).href;

/** A worker whose code can't be had never says a word. */
async function failsWithout(url: string): Promise<never> {
  const { ok, status } = await fetch(url);
  if (!ok) throw new Error(`worker answered with ${status}`);
  return new Promise(() => {});
}
