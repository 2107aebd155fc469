/*
 * Lets the user trim a video, mute it and pick its cover, then hands the result to onSave. The
 * file becomes an object URL that feeds the player, the filmstrip and the cover. Once the video
 * element knows its length, measure sets the size and a range over the whole video. That range is
 * shared: the timeline changes it, the player loops inside it and finish cuts by it.
 */
import { Image, Pause, Play, Volume2, VolumeX } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { formatPlayClock } from "@/text/clocks";
import { Button } from "@/ui/controls/Button";
import { Progress } from "@/ui/controls/Progress";
import { Spinner } from "@/ui/controls/Spinner";
import { Tooltip } from "@/ui/controls/Tooltip";
import { CropToolButton } from "@/ui/crop/CropToolButton";
import { EditorFrame, EditorTools } from "@/ui/crop/EditorFrame";
import { useExport } from "@/ui/crop/use-export";
import { captureVideoFrame } from "./off-screen-video";
import { Timeline } from "./Timeline";
import { loadTranscoder } from "./transcoder";
import { isTrimmed, type TrimRange } from "./trim-range";
import { trimVideo } from "./trim-video";
import { useFilmstrip } from "./use-filmstrip";
import { useTrimPlayer } from "./use-trim-player";

/**
 * Longest side of the cover in pixels. A video of 1920 by 1080 gives a cover of 320 by 180; one
 * smaller than this keeps its size.
 */
const coverSide = 320;

export type EditedVideo = {
  /** The same file when neither cut nor muted. */
  file: File;
  /** The cover; absent when it couldn't be taken. */
  thumb?: File;
  /**
   * Length of the file handed over: 5 for a cut from 2.5 to 7.5 s, the whole duration when the
   * file is passed on as it was.
   */
  durationS: number;
  /**
   * Measured on the source, and still right after a cut because trimArguments asks for no scaling.
   */
  width: number;
  height: number;
  /**
   * Tells that the sound was taken away here; false doesn't promise that the file has any.
   */
  muted: boolean;
};

export type VideoEditorProps = {
  file: File;
  onCancel: () => void;
  onSave: (video: EditedVideo) => void;
};

/** Cuts a video before it is sent, takes its sound away and chooses its cover. */
export function VideoEditor({ file, onCancel, onSave }: VideoEditorProps) {
  const translate = useTranslate();
  const url = useFileUrl(file);
  // A duration of 0 means not measured yet; useFilmstrip waits until it is above 0.
  const [size, setSize] = useState({ duration: 0, width: 0, height: 0 });
  const [range, setRange] = useState<TrimRange>({ start: 0, end: 0 });
  // Seconds in the source video, not in the kept part. While it is null, saving takes the frame at
  // the start of the range.
  const [cover, setCover] = useState<number | null>(null);
  const [muted, setMuted] = useState(false);
  // The part that is done, from 0 to 1, as trimVideo reports it.
  const [progress, setProgress] = useState(0);
  const [isTranscoderLost, setTranscoderLost] = useState(false);
  const { isBusy, save } = useExport(onSave, () => setTranscoderLost(true));
  const player = useTrimPlayer(range);
  const { duration, width, height } = size;
  const frames = useFilmstrip(url, duration);

  // Ready by the time that the video is cut; saving tries again.
  useEffect(() => {
    // The promise is shared, so a trim that starts during this load waits for it instead of
    // beginning a second one.
    loadTranscoder().catch(() => setTranscoderLost(true));
  }, []);

  // Runs at each change of the duration. A recording may first report Infinity; the seek far past
  // its end makes the browser find the real length, and the event that follows brings a finite
  // number here.
  const measure = (video: HTMLVideoElement) => {
    const { duration: seconds, videoWidth, videoHeight } = video;
    if (Number.isFinite(seconds)) {
      setSize({ duration: seconds, width: videoWidth, height: videoHeight });
      // Each finite duration resets the range to the whole video, so a cut made before a later
      // change is lost.
      setRange({ start: 0, end: seconds });
      // Undoes the seek to the end that a recording needed.
      video.currentTime = 0;
    } else {
      // What a browser recorded learns its length only when its end is looked for.
      video.currentTime = Number.MAX_SAFE_INTEGER;
    }
  };
  const finish = () => {
    if (!url) return;
    // toggle would start a paused video, so it is called only while one plays.
    if (player.isPlaying) player.toggle();
    setTranscoderLost(false);
    setProgress(0);
    void save(async () => {
      // The cover is drawn from the source, so it may lie outside the kept part. A cover at 0 is
      // kept, since only null falls back to the start of the range. A failure gives undefined and
      // doesn't stop the saving.
      const thumb = await takeCover(url, cover ?? range.start);
      const facts = { thumb, width, height, muted };
      // An untouched video skips the transcoder and can be saved even when that didn't load. A
      // range of 0.03 to 9.98 in 10 s counts as untouched and reports 10 s; muting alone is enough
      // to need trimVideo.
      if (!muted && !isTrimmed(range, duration)) return { ...facts, file, durationS: duration };
      const { start, end } = range;
      const cut = { startS: start, endS: end, mute: muted, onProgress: setProgress };
      return { ...facts, file: await trimVideo(file, cut), durationS: end - start };
    });
  };

  const percent = Math.round(progress * 100);
  const playLabel = translate(
    player.isPlaying ? "ulmera.middle.voice.pause" : "ulmera.middle.voice.play",
  );
  // The frame is told that it is busy until a length is known: with a duration of 0 the range of 0
  // to 0 counts as untrimmed, and saving would report a length of 0.
  return (
    <EditorFrame
      title={file.name}
      isBusy={isBusy || duration <= 0}
      middle={
        <span className="font-semibold text-sm tabular-nums">
          {formatPlayClock(range.end - range.start)} / {formatPlayClock(duration)}
        </span>
      }
      isLocked={isBusy}
      onCancel={onCancel}
      onDone={finish}
    >
      <div className="relative grid min-h-0 flex-1 place-items-center overflow-hidden bg-overlay/35">
        <video
          ref={player.videoRef}
          src={url ?? undefined}
          muted={muted}
          playsInline
          onDurationChange={(event) => measure(event.currentTarget)}
          onClick={player.toggle}
          className="absolute inset-0 size-full object-contain"
        />
        {!player.isPlaying && !isBusy && (
          <button
            type="button"
            aria-label={playLabel}
            onClick={player.toggle}
            className="relative grid size-18 place-items-center rounded-full bg-overlay/50 text-overlay-foreground outline-hidden backdrop-blur-sm focus-visible:shadow-(--focus)"
          >
            <Play className="size-7 fill-current" />
          </button>
        )}
        {isBusy && (
          <div className="absolute inset-0 grid place-content-center justify-items-center gap-4 bg-overlay/60 text-overlay-foreground">
            <Spinner className="size-6" />
            <p role="status" className="font-semibold text-sm">
              {translate("ulmera.middle.attachments.video.processing", { progress: percent })}
            </p>
            <Progress value={percent} aria-label={file.name} className="w-45" />
          </div>
        )}
      </div>
      <EditorTools inert={isBusy} className="px-1 pt-2">
        <Timeline
          frames={frames}
          duration={duration}
          range={range}
          onRangeChange={setRange}
          position={player.position}
          onSeek={player.seek}
          cover={cover}
        />
        <div className="flex items-center gap-1">
          <CropToolButton
            icon={player.isPlaying ? <Pause /> : <Play />}
            title={playLabel}
            onClick={player.toggle}
          />
          <Tooltip label={translate("ulmera.middle.attachments.video.setCover")}>
            <Button variant="ghost" onClick={() => setCover(player.position)}>
              <Image />
              {translate("ulmera.middle.attachments.video.cover")}
            </Button>
          </Tooltip>
          <p role="alert" className="min-w-0 flex-1 px-2 text-destructive-text text-xs">
            {isTranscoderLost && translate("ulmera.middle.attachments.video.ffmpegError")}
          </p>
          <CropToolButton
            icon={muted ? <VolumeX /> : <Volume2 />}
            title={translate(`ulmera.middle.attachments.video.${muted ? "unmute" : "mute"}`)}
            active={muted}
            onClick={() => setMuted(!muted)}
          />
        </div>
      </EditorTools>
    </EditorFrame>
  );
}

/** The address of a file while it is shown. */
function useFileUrl(file: File): string | null {
  // Null during the first render, as the address is made in an effect; the video then has no src
  // and finish does nothing.
  const [url, setUrl] = useState<string | null>(null);
  useEffect(() => {
    const created = URL.createObjectURL(file);
    setUrl(created);
    // An object URL keeps its file in memory until it is revoked, so each one ends with its file
    // or with the editor.
    return () => URL.revokeObjectURL(created);
  }, [file]);
  return url;
}

/** A video without a cover is still worth sending. */
async function takeCover(url: string, time: number): Promise<File | undefined> {
  // Catches a video that doesn't load, a missing 2d context and an empty canvas alike.
  try {
    const picture = await captureVideoFrame(url, time, coverSide);
    return new File([picture], "cover.jpg", { type: "image/jpeg" });
  } catch {
    return undefined;
  }
}
