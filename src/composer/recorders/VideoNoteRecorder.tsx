/*
 * Draws an overlay that films a round video and hands the result to its parent. Recorder starts
 * one VideoNoteRecording when it mounts, and that object's callbacks drive the preview, the clock
 * and the failed and resting states. The buttons, Escape, the history layer and the parent's
 * control handle all go through its stop; the outcome comes back through onEnd, as a note or as
 * null. The parent has to stop rendering the overlay after either.
 */
import { Dialog } from "radix-ui";
import {
  type Ref,
  type RefObject,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import { useTranslate } from "@/i18n/i18n";
import { pageLog } from "@/telemetry/page-log";
import { formatPlayClock } from "@/text/clocks";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { escapeLevels, useEscape } from "@/ui/history/escape";
import { useHistoryLayer } from "@/ui/history/use-history-layer";
import { RecordingDot } from "./RecordingDot";
import { useEndAtCall } from "./use-end-at-call";
import { VIDEO_NOTE_MAX_S, type VideoNote, VideoNoteRecording } from "./video-note-recording";

export type VideoNoteControl = {
  /** Ends the recording. Before the camera answered there is nothing to send. */
  stop: (isWanted: boolean) => void;
};

export type VideoNoteRecorderProps = {
  controlRef?: Ref<VideoNoteControl>;
  /**
   * Also called when a recording ends without a note, since null from onEnd leads here.
   */
  onCancel: () => void;
  onRecorded: (note: VideoNote) => void;
  /** It is gone, and holds the focus no more. */
  onClosed?: () => void;
};

/** Records a round video from the moment that it is drawn; covers the whole app. */
export function VideoNoteRecorder({ onClosed, ...props }: VideoNoteRecorderProps) {
  const translate = useTranslate();
  // The dialog is fixed open and handles no request to close, so it goes away only when the parent
  // unmounts it.
  return (
    <Dialog.Root open>
      <Dialog.Portal>
        <Dialog.Content
          aria-describedby={undefined}
          onCloseAutoFocus={onClosed}
          // The composer's own menus lie below.
          onContextMenu={(event) => event.stopPropagation()}
          style={{ zIndex: escapeLevels.recorder }}
          className="fixed inset-0 top-(--titlebar-h) grid place-content-center justify-items-center gap-6 bg-overlay/80 text-overlay-foreground outline-hidden backdrop-blur-md transition-opacity duration-150 starting:opacity-0"
        >
          <Dialog.Title className="sr-only">
            {translate("ulmera.middle.composer.recordVideoNote")}
          </Dialog.Title>
          <Recorder {...props} />
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

/**
 * A component of its own inside the dialog's content, so that its effect runs once the video
 * element is mounted and the ref is filled.
 */
function Recorder({ controlRef, onCancel, onRecorded }: Omit<VideoNoteRecorderProps, "onClosed">) {
  const translate = useTranslate();
  const preview = useRef<HTMLVideoElement>(null);
  const recording = useRef<VideoNoteRecording | null>(null);
  const [elapsedMs, setElapsedMs] = useState(0);
  // Never set back: another try at the camera needs a new mount. Cancel stays usable, while
  // sending is disabled.
  const [isFailed, setFailed] = useState(false);
  const [isResting, setResting] = useState(false);

  // The recording is made once, but this reads the props of the latest render, so a parent that
  // passes new callbacks meanwhile still gets the call.
  const end = useEffectEvent((note: VideoNote | null) => (note ? onRecorded(note) : onCancel()));
  useEffect(() => {
    // Kept in a constant because React has already emptied the ref when the cleanup runs on
    // unmount.
    const video = preview.current;
    if (!video) return;
    const current = new VideoNoteRecording(video, {
      onStream: (stream) => {
        video.srcObject = stream;
        // Refused only while the page is hidden; it plays when it shows again.
        video.play().catch(() => {});
      },
      onClock: setElapsedMs,
      onFail: (error) => {
        pageLog("web", "warn", "[VideoNote] camera unavailable", { error: String(error) });
        setFailed(true);
      },
      onRest: ({ blob }) => {
        // A srcObject takes precedence over src, so the live stream must go before the recorded
        // blob can show.
        video.srcObject = null;
        video.src = URL.createObjectURL(blob);
        video.play().catch(() => {});
        setResting(true);
      },
      onEnd: (note) => end(note),
    });
    recording.current = current;
    // Lets go of the stream and of the blob's URL, then closes the recording. If it never rested
    // there is no such URL, and revoking then does nothing.
    return () => {
      video.srcObject = null;
      URL.revokeObjectURL(video.src);
      current.close();
    };
  }, []);

  const stop = (isWanted: boolean) => recording.current?.stop(isWanted);
  // Reads the ref at the time of the call, so the handle works for whichever recording is current
  // and does nothing before there is one.
  useImperativeHandle(controlRef, () => ({
    stop: (isWanted) => recording.current?.stop(isWanted),
  }));
  // A call rests the recording instead of stopping it: it loops in the preview until the user
  // sends or cancels.
  useEndAtCall(() => recording.current?.rest());
  useEscape("recorder", true, () => stop(false));
  useHistoryLayer(true, () => stop(false), "editor");

  return (
    <>
      <div className="relative size-[min(18rem,calc(var(--app-h)-10rem))]">
        <RoundPreview ref={preview} isRecorded={isResting} />
        {isFailed && (
          <p role="alert" className="absolute inset-0 grid place-items-center px-10 text-center">
            {translate("ulmera.middle.composer.videoNoteNoCamera")}
          </p>
        )}
        <ProgressRing part={Math.min(1, elapsedMs / (VIDEO_NOTE_MAX_S * 1000))} />
      </div>
      <p role="timer" className="flex items-center gap-3 font-semibold tabular-nums">
        {!isResting && <RecordingDot />}
        {formatPlayClock(elapsedMs / 1000)}
      </p>
      <div className="flex gap-3">
        <Button variant="secondary" size="lg" className="min-w-34" onClick={() => stop(false)}>
          {translate("common.actions.cancel")}
        </Button>
        <Button size="lg" className="min-w-34" disabled={isFailed} onClick={() => stop(true)}>
          {translate("common.actions.send")}
        </Button>
      </div>
    </>
  );
}

type PreviewProps = { ref: RefObject<HTMLVideoElement | null>; isRecorded: boolean };

/** What the camera sees, as in a mirror; then what was recorded, which is mirrored already. */
const RoundPreview = ({ ref, isRecorded }: PreviewProps) => (
  <video
    ref={ref}
    muted
    playsInline
    loop={isRecorded}
    className={cn(
      "size-full rounded-full bg-overlay-foreground/10 object-cover",
      !isRecorded && "-scale-x-100",
    )}
  />
);

/**
 * With a stroke of 2.5 the outer edge lies at 48.5 + 1.25 = 49.75, just within the 50 from the
 * centre to the edge of the view box.
 */
const radius = 48.5;
const circumference = 2 * Math.PI * radius;

/**
 * One dash as long as the circle is shifted back by the part still to come. At a part of 0.25 the
 * offset is about 228.6 of 304.7, which leaves 76.2 drawn. The part must lie between 0 and 1,
 * which the caller ensures, and the rotation lets it begin at the top.
 */
function ProgressRing({ part }: { part: number }) {
  const circle = { cx: 50, cy: 50, r: radius };
  return (
    <svg
      viewBox="0 0 100 100"
      aria-hidden="true"
      className="-rotate-90 absolute inset-0 fill-none stroke-[2.5]"
    >
      <circle {...circle} className="stroke-overlay-foreground/20" />
      <circle
        {...circle}
        strokeLinecap="round"
        strokeDasharray={circumference}
        strokeDashoffset={circumference * (1 - part)}
        // At its very beginning the round end would already be a dot.
        className={part > 0 ? "stroke-overlay-foreground" : "stroke-none"}
      />
    </svg>
  );
}
