/*
 * Plays a round video in two ways on one element: muted in a loop while in view, or with sound
 * after a press. `isHeard` and `isPaused` choose between them, and an effect applies them to the
 * element. The module-wide `silenceOther` and the audio player's store keep two recordings from
 * being heard together. While it is heard, `NoteRing` follows the element's clock on its own and
 * the badge counts down.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { type RefObject, useEffect, useRef, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { formatPlayClock } from "@/text/clocks";
import { cn } from "@/ui/cn";
import { audioPlayerStateStore, togglePlayback } from "@/widgets/audio-player/audio-player";
import { ItemPicture } from "@/widgets/media/ItemPicture";
import { useOriginalMediaUrl } from "@/widgets/media/original-url";
import { PlayMark } from "@/widgets/media/PlayMark";
import { useOnScreen } from "@/widgets/media/use-on-screen";
import { PictureBadge } from "./PictureBadge";
import { mayMove, playVideo } from "./video-play";

const ROUND_VIDEO_BUBBLE_PX = 224;
/**
 * In units of the 100 × 100 view box: 48.5 plus half the stroke of 2.5 is 49.75, so the ring isn't
 * cut off at the edge.
 */
const VIDEO_NOTE_RING_RADIUS = 48.5;
const circumference = 2 * Math.PI * VIDEO_NOTE_RING_RADIUS;

/** Only one recording is heard at a time: this ends the round video that is. */
let silenceOther: (() => void) | null = null;

/**
 * A round video message. It moves without sound, again and again, while it is in view. A press plays
 * it once from its beginning with sound; the next ones pause it and let it go on. At its end, or when
 * it leaves the view, it is silent again.
 */
export function VideoNoteBubble({ file }: { file: MediaFile }) {
  const translate = useTranslate();
  const area = useRef<HTMLButtonElement>(null);
  const video = useRef<HTMLVideoElement>(null);
  const isOnScreen = useOnScreen(area);
  const url = useOriginalMediaUrl(uuidToString(file.id), isOnScreen);
  const [isHeard, setHeard] = useState(false);
  const [isPaused, setPaused] = useState(false);
  const [second, setSecond] = useState(0);
  const durationSeconds = file.video?.durationSeconds ?? 0;

  useEffect(() => {
    if (!url || !video.current) return;
    // `mayMove` is asked only for silent motion; a video that the user started plays regardless.
    if (!isOnScreen || isPaused) video.current.pause();
    else if (isHeard || mayMove()) void playVideo(video.current);
  }, [isOnScreen, isPaused, isHeard, url]);
  // Set during render, so React renders again at once; the check for `isHeard` keeps this from
  // repeating.
  if (isHeard && !isOnScreen) setHeard(false);

  const silence = () => {
    setHeard(false);
    setSecond(0);
  };
  useEffect(() => {
    if (!isHeard) return;
    const end = () => setHeard(false);
    // The other video is silenced before this one takes its place in `silenceOther`; the other way
    // round it would end itself.
    silenceOther?.();
    silenceOther = end;
    let wasPlaying = audioPlayerStateStore.get().playing;
    if (wasPlaying) togglePlayback();
    const stopListening = audioPlayerStateStore.listen(({ playing }) => {
      // Only a step from stopped to playing ends the sound here; further updates during playback
      // do not.
      if (playing && !wasPlaying) end();
      wasPlaying = playing;
    });
    return () => {
      stopListening();
      // The silenced video may clean up after another has registered, so it clears the entry only
      // if that is still its own.
      if (silenceOther === end) silenceOther = null;
    };
  }, [isHeard]);

  const press = () => {
    const element = video.current;
    if (!element) return;
    // While it is heard a press only flips the state; the effect above then pauses or resumes the
    // element.
    if (isHeard) {
      setPaused(!isPaused);
      return;
    }
    element.currentTime = 0;
    // In the press itself: later the browser wouldn't let it be heard.
    element.muted = false;
    // Set on the element as well, because the `loop` attribute changes only with the next render.
    element.loop = false;
    setSecond(0);
    setHeard(true);
    setPaused(false);
    // If playback is refused, the bubble goes back to its silent state.
    void playVideo(element).then((isPlaying) => {
      if (!isPlaying) silence();
    });
  };

  // At second 5 of 12 the badge shows 7; a recording that runs longer than stated stays at 0.
  const left = isHeard ? Math.max(0, durationSeconds - second) : durationSeconds;
  return (
    <button
      ref={area}
      type="button"
      data-media={uuidToString(file.id)}
      aria-label={translate("ulmera.left.helpers.videoNote")}
      style={{ width: ROUND_VIDEO_BUBBLE_PX }}
      onClick={(event) => {
        event.stopPropagation();
        press();
      }}
      className={cn(
        "relative grid aspect-square max-w-full place-items-center overflow-hidden rounded-full",
        "outline-hidden focus-visible:inset-ring-4 focus-visible:inset-ring-ring",
      )}
    >
      <ItemPicture item={{ file }} />
      {url && (
        <video
          ref={video}
          src={url}
          muted={!isHeard}
          loop={!isHeard}
          playsInline
          preload="auto"
          onEnded={silence}
          onTimeUpdate={({ currentTarget }) => {
            // Whole seconds are enough for the badge, and setting the same number again spares a
            // render.
            if (isHeard) setSecond(Math.floor(currentTarget.currentTime));
          }}
          className={cn("absolute inset-0 size-full object-cover", !isOnScreen && "invisible")}
        />
      )}
      {isHeard && <NoteRing video={video} durationSeconds={durationSeconds} isPaused={isPaused} />}
      {(!isHeard || isPaused) && <PlayMark />}
      <PictureBadge className="bottom-2.5 left-1/2 -translate-x-1/2">
        {formatPlayClock(Math.round(left))}
      </PictureBadge>
    </button>
  );
}

type RingProps = {
  video: RefObject<HTMLVideoElement | null>;
  durationSeconds: number;
  isPaused: boolean;
};

/** How much of the message has been heard. */
function NoteRing({ video, durationSeconds, isPaused }: RingProps) {
  const circle = useRef<SVGCircleElement>(null);
  useEffect(() => {
    let frame = 0;
    const draw = () => {
      // Without an element both values are 0, which leaves the ring empty.
      const { currentTime = 0, duration = 0 } = video.current ?? {};
      // Recordings made by a browser don't know how long they are.
      const total = Number.isFinite(duration) && duration > 0 ? duration : durationSeconds;
      const part = total > 0 ? Math.min(1, currentTime / total) : 0;
      // The dash is as long as the circle, about 304.7; after 3 of 12 seconds the offset is about
      // 228.6, which shows a quarter. Writing the style directly avoids a render for every frame.
      circle.current?.style.setProperty("stroke-dashoffset", String(circumference * (1 - part)));
      // When paused it draws once and stops; a change of `isPaused` runs the effect anew and
      // starts the loop again.
      if (!isPaused) frame = requestAnimationFrame(draw);
    };
    draw();
    return () => cancelAnimationFrame(frame);
  }, [video, durationSeconds, isPaused]);
  return (
    <svg
      viewBox="0 0 100 100"
      aria-hidden="true"
      className="absolute inset-0 size-full -rotate-90 fill-none stroke-overlay-foreground"
    >
      <circle
        ref={circle}
        cx="50"
        cy="50"
        r={VIDEO_NOTE_RING_RADIUS}
        strokeWidth="2.5"
        strokeLinecap="round"
        strokeDasharray={circumference}
        strokeDashoffset={circumference}
      />
    </svg>
  );
}
