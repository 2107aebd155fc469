/*
 * Draws an audio file in a message, as a waveform for a voice message and as a titled track with a
 * seek bar for music. Both bubbles follow the same path: playedIn names the message for the
 * player, useSource gets the URL of the file, and usePlayback tells how far this message has
 * played. A press hands the identity, the texts and the URL to the shared player, whose state then
 * comes back through usePlayback.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { useMemo } from "react";
import { useMediaUrl } from "@/client/files/use-media-url";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import type { MessageContentProps } from "@/shell/slots/message-bubble";
import { formatPlayClock } from "@/text/clocks";
import { formatBytes } from "@/text/file-texts";
import { voiceBars } from "@/text/waveform";
import { Waveform } from "@/ui/controls/Waveform";
import { playAudioTrack, seekAudio } from "@/widgets/audio-player/audio-player";
import { PlayDisc } from "@/widgets/audio-player/PlayDisc";
import { RateButton } from "@/widgets/audio-player/RateButton";
import { SeekBar } from "@/widgets/audio-player/SeekBar";
import { playedPart, usePlayback } from "@/widgets/audio-player/use-playback";

type Props = Pick<MessageContentProps, "row" | "target"> & { file: MediaFile };

/** A voice message or music, played by the one player of the page. */
export const AudioBubble = ({ file, ...props }: Props) =>
  file.audio?.isVoice ? (
    <VoiceBubble file={file} {...props} />
  ) : (
    <MusicBubble file={file} {...props} />
  );

/** The message for the player. The numbers of what is sent later are those of other messages. */
const playedIn = ({ row, target }: Omit<Props, "file">) => ({
  timelineId: row.pendingRandomId ?? target.timelineId,
  msgId: row.msgId,
});

/** The whole file is there before it plays, and stays for the next time. */
const useSource = ({ id }: MediaFile) => useMediaUrl(uuidToString(id), { kind: "original" });

function VoiceBubble({ file, ...message }: Props) {
  const translate = useTranslate();
  // The same pair goes to usePlayback and to playAudioTrack. If they differed, the bubble would
  // not recognise its own track as the current one.
  const { timelineId, msgId } = playedIn(message);
  // Without a URL the disc is disabled, and the click handler checks again before it starts the
  // player.
  const url = useSource(file);
  const { isCurrent, playing, currentTime, rate } = usePlayback(timelineId, msgId);
  // The bubble renders again as the playing time moves, so the bars are only worked out anew when
  // the waveform changes.
  const bars = useMemo(() => voiceBars(file.audio?.waveform), [file.audio?.waveform]);
  // An unknown length counts as 0, which also turns seeking off. Otherwise a position on the
  // waveform is a part of the length: 0.25 of 40 seconds seeks to second 10. The clock shows this
  // length until currentTime is above 0.
  const duration = file.audio?.durationSeconds ?? 0;
  const title = translate("ulmera.right.info.voiceMessage");
  return (
    <div data-media={uuidToString(file.id)} className="flex max-w-full items-center gap-3 py-1">
      <PlayDisc
        isPlaying={playing}
        label={translate(`ulmera.middle.voice.${playing ? "pause" : "play"}`)}
        disabled={!url}
        onClick={() => url && playAudioTrack({ timelineId, msgId, title, subtitle: "", url })}
      />
      <div className="min-w-0">
        <Waveform
          aria-label={title}
          bars={bars}
          progress={playedPart(currentTime, duration)}
          onSeek={isCurrent && duration > 0 ? (part) => seekAudio(part * duration) : undefined}
          className="text-accent"
        />
        <span className="mt-0.5 flex h-4.5 items-center gap-2 text-xs tabular-nums">
          <span className="opacity-(--meta-opacity)">
            {formatPlayClock(currentTime > 0 ? currentTime : duration)}
          </span>
          {isCurrent && <RateButton rate={rate} />}
        </span>
      </div>
    </div>
  );
}

function MusicBubble({ file, ...message }: Props) {
  const translate = useTranslate();
  const { timelineId, msgId } = playedIn(message);
  const url = useSource(file);
  const playback = usePlayback(timelineId, msgId);
  const { isCurrent, playing, currentTime } = playback;
  // The player's own figure comes first, but 0 means that it has none yet, hence || and not ??.
  // With 0 from the player and 215 from the file, the result is 215.
  const duration = playback.duration || (file.audio?.durationSeconds ?? 0);
  // An empty title or file name is passed over as well as a missing one, so the track always falls
  // back to the translated word.
  const title = file.audio?.title || file.fileName || translate("ulmera.middle.media.audio");
  // When empty, it is filtered out of the line below the title, so that no separator stands
  // between the length and the size without a text.
  const subtitle = file.audio?.performer ?? "";
  return (
    <div
      data-media={uuidToString(file.id)}
      className="flex w-72 max-w-full items-center gap-3 py-1"
    >
      <PlayDisc
        isPlaying={playing}
        label={translate(`ulmera.right.info.${playing ? "pause" : "play"}`)}
        disabled={!url}
        onClick={() => url && playAudioTrack({ timelineId, msgId, title, subtitle, url })}
      />
      <div className="min-w-0 flex-1">
        <b className="block truncate font-semibold">{title}</b>
        {isCurrent && (
          <SeekBar
            aria-label={title}
            progress={playedPart(currentTime, duration)}
            onSeek={duration > 0 ? (part) => seekAudio(part * duration) : undefined}
            className="py-1"
          />
        )}
        <span className="block truncate text-xs tabular-nums opacity-(--meta-opacity)">
          {isCurrent
            ? `${formatPlayClock(currentTime)} / ${formatPlayClock(duration)}`
            : [formatPlayClock(duration), subtitle, formatBytes(file.size)]
                .filter(Boolean)
                .join(" • ")}
        </span>
      </div>
    </div>
  );
}
