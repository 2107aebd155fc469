import type { FFmpeg } from "@ffmpeg/ffmpeg";
import { clamp } from "@/lib/clamp";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { pageLog } from "@/telemetry/page-log";
import { dropTranscoder, loadTranscoder } from "./transcoder";

const leastSeconds = 0.05;
const timeLimitMs = 300_000;
const keptLogLines = 20;

export type TrimOptions = {
  startS: number;
  endS: number;
  mute: boolean;
  /** Gets the part that is done, from 0 to 1. */
  onProgress: (part: number) => void;
};

/** What the transcoder is asked to do. */
export function trimArguments(
  input: string,
  output: string,
  { startS, endS, mute }: Pick<TrimOptions, "startS" | "endS" | "mute">,
): string[] {
  const cut = ["-ss", String(startS), "-i", input, "-t", String(lengthOf(startS, endS))];
  const video = ["-c:v", "libx264", "-preset", "veryfast", "-crf", "23", "-pix_fmt", "yuv420p"];
  const audio = mute ? ["-an"] : ["-c:a", "aac", "-b:a", "128k"];
  return [...cut, ...video, "-movflags", "+faststart", ...audio, output];
}

const lengthOf = (startS: number, endS: number) => Math.max(leastSeconds, endS - startS);

export const mp4Name = (name: string): string => `${name.replace(/\.[^./\\]+$/, "")}.mp4`;

/** Cuts a part out of a video, with or without its sound, as an MP4 that plays while it loads. */
export async function trimVideo(file: File, options: TrimOptions): Promise<File> {
  const transcoder = await loadTranscoder();
  const { startS, endS, mute, onProgress } = options;
  const attributes = { size: file.size, startS, endS, mute };
  const operation = appTelemetry.operation("media.ffmpeg.trim", attributes);
  const [input, output] = [`in_${Date.now()}`, `out_${Date.now()}.mp4`];
  const args = trimArguments(input, output, options);

  let furthest = 0;
  // Its own progress is measured by the whole video, as if nothing were cut.
  const followProgress = ({ time }: { time: number }) => {
    const part = clamp(time / 1e6 / lengthOf(startS, endS), 0, 1);
    onProgress(part);
    if (part <= furthest) return;
    furthest = part;
    operation.progress();
  };
  const recentLogs: string[] = [];
  const followLog = ({ type, message }: { type: string; message: string }) => {
    recentLogs.push(`${type}: ${message}`);
    if (recentLogs.length > keptLogLines) recentLogs.shift();
  };
  transcoder.on("progress", followProgress);
  transcoder.on("log", followLog);
  // Stays so when the transcoder runs out of memory, and then it's good for nothing more.
  let isBroken = true;
  try {
    operation.event("media.ffmpeg.write.started");
    await transcoder.writeFile(input, new Uint8Array(await file.arrayBuffer()));
    operation.event("media.ffmpeg.write.completed");
    const exitCode = await transcoder.exec(args, timeLimitMs);
    isBroken = false;
    operation.event("media.ffmpeg.exec.completed", { exitCode });
    if (exitCode !== 0) throw new Error(`ffmpeg exited with code ${exitCode}`);
    onProgress(1);
    const bytes = (await transcoder.readFile(output)) as Uint8Array<ArrayBuffer>;
    return new File([bytes], mp4Name(file.name), { type: "video/mp4" });
  } catch (error) {
    operation.end(error);
    pageLog("web", "error", "[ffmpeg] trim failed", { error: String(error), args, recentLogs });
    throw error;
  } finally {
    transcoder.off("progress", followProgress);
    transcoder.off("log", followLog);
    await removeFiles(transcoder, [input, output]);
    if (isBroken) dropTranscoder(transcoder);
    operation.end();
  }
}

/** The next video needs the room in the transcoder's memory. */
async function removeFiles(transcoder: FFmpeg, names: readonly string[]): Promise<void> {
  for (const name of names) {
    try {
      await transcoder.deleteFile(name);
    } catch (error) {
      appTelemetry.capture(error, { handled: true, groupKey: "media.ffmpeg.cleanup" });
    }
  }
}
