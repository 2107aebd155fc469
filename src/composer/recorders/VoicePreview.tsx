/*
 * Lets the user hear, seek, delete or redo a recorded voice message before it is sent. The player
 * hook owns the playback and reports a position in seconds, which drives both the waveform's
 * progress and the clock. Seeking goes the other way: the waveform gives a fraction, which is
 * turned into seconds.
 */
import { Pause, Play, RotateCcw, Trash2 } from "lucide-react";
import { useMemo, useRef } from "react";
import { useTranslate } from "@/i18n/i18n";
import { formatPreviewClock } from "@/text/clocks";
import { resampleLevels } from "@/text/waveform";
import { waveformPitch } from "@/ui/controls/draw-waveform-bars";
import { IconButton } from "@/ui/controls/IconButton";
import { Waveform } from "@/ui/controls/Waveform";
import { useSize } from "@/ui/use-size";
import { useRecordingPlayer } from "./use-recording-player";
import type { VoiceDraft } from "./voice-recording";

/**
 * The file isn't needed to play from the URL. Revoking that URL is left to the owner of the draft.
 */
type Props = Omit<VoiceDraft, "file"> & { onDelete: () => void; onRerecord: () => void };

/** Stands in the place of the input while a recorded voice message waits to be sent. */
export function VoicePreview({ url, waveform, durationSeconds, onDelete, onRerecord }: Props) {
  const translate = useTranslate();
  const { audioRef, isPlaying, position, toggle, seek } = useRecordingPlayer(durationSeconds);
  const row = useRef<HTMLDivElement>(null);
  const width = useSize(row)?.width ?? 0;
  // One bar for each pitch of width, so none until the row is measured. The peak is at least 1,
  // even for silence or an empty waveform. Kept between renders, as playback changes the position
  // but not these.
  const bars = useMemo(
    () => ({
      data: resampleLevels(waveform, Math.floor(width / waveformPitch)),
      peak: Math.max(1, ...waveform),
    }),
    [waveform, width],
  );
  // A length of 0 gives 0 instead of a division by zero. A position of 3.2 in a length of 3 would
  // be 1.07 and is held at 1.
  const progress = durationSeconds > 0 ? Math.min(1, position / durationSeconds) : 0;
  return (
    <div className="flex min-h-10 min-w-0 flex-1 items-center gap-1">
      {/* biome-ignore lint/a11y/useMediaCaption: nobody has written down what was just said */}
      <audio ref={audioRef} src={url} preload="metadata" />
      <IconButton
        icon={<Trash2 />}
        title={translate("ulmera.middle.voice.deleteRecording")}
        onClick={onDelete}
      />
      <IconButton
        icon={isPlaying ? <Pause className="fill-current" /> : <Play className="fill-current" />}
        size="sm"
        shape="full"
        active
        title={translate(isPlaying ? "ulmera.middle.voice.pause" : "ulmera.middle.voice.play")}
        onClick={toggle}
      />
      <div ref={row} className="mx-3 min-w-0 flex-1 text-accent">
        <Waveform
          bars={bars}
          progress={progress}
          onSeek={(part) => seek(part * durationSeconds)}
          aria-label={translate("ulmera.right.info.voiceMessage")}
        />
      </div>
      <span className="text-muted-foreground text-xs tabular-nums">
        {formatPreviewClock(isPlaying || position > 0 ? position : durationSeconds)}
      </span>
      <IconButton
        icon={<RotateCcw />}
        title={translate("ulmera.middle.voice.rerecord")}
        onClick={onRerecord}
      />
    </div>
  );
}
