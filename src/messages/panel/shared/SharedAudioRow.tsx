/*
 * Draws a voice message or a piece of music with a play button beside the part that jumps to its
 * message. Whether it is playing is read from the stores of the audio player, not kept here, so
 * the row also follows changes made elsewhere. A press toggles the current track, or fetches an
 * address and hands over a new one.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { pageLog } from "@/telemetry/page-log";
import { formatPlayClock } from "@/text/clocks";
import { focusRing } from "@/ui/controls/styles";
import {
  audioPlayerStateStore,
  audioPlayerTrackStore,
  isPlayingMessage,
  playAudioTrack,
  togglePlayback,
} from "@/widgets/audio-player/audio-player";
import { PlayDisc } from "@/widgets/audio-player/PlayDisc";
import { joined } from "../joined";
import { PanelRowText, panelRowStyles } from "../PanelRowButton";
import type { SharedRowProps } from "./row-props";

type Props = SharedRowProps & {
  file: MediaFile | undefined;
  author: string;
  timelineId: string;
  isMusic: boolean;
};

/** Files take a moment to come: what was pressed last is played. */
let lastPress: object | null = null;

/** A recording: leads to its message, with a button that plays it. */
export function SharedAudioRow({ item, file, author, timelineId, isMusic, ...row }: Props) {
  const translate = useTranslate();
  const { msgId } = item.message;
  // A function, because it is asked again at the time of a press, when another track may be
  // current.
  const isCurrent = () => isPlayingMessage(audioPlayerTrackStore.get(), timelineId, msgId);
  const isPlaying = useDerived(
    () => isCurrent() && audioPlayerStateStore.get().playing,
    [timelineId, msgId],
  );
  const title = isMusic
    ? file?.fileName || translate("ulmera.right.info.kindLabel.music")
    : translate("ulmera.right.info.voiceMessage");
  // A length that is missing or 0 leaves only the origin in the second line.
  const seconds = file?.audio?.durationSeconds;

  const play = async (fileId: string) => {
    // An empty object equals nothing but itself, which makes it a mark for this one press.
    const press = {};
    // Set before the toggle, so that pausing the current track also drops a file another row is
    // still waiting for.
    lastPress = press;
    if (isCurrent()) return togglePlayback();
    try {
      const url = await ulmera().media.downloadUrl(fileId, "original");
      // If A is pressed and then B, `lastPress` is the mark of B: the address for A is dropped
      // even if it comes last.
      if (lastPress === press) playAudioTrack({ timelineId, msgId, title, subtitle: author, url });
    } catch (error) {
      pageLog("web", "error", "[RightInfo] play failed", { error: String(error) });
    }
  };
  const fileId = uuidToString(file?.id);
  return (
    <div className={panelRowStyles}>
      <PlayDisc
        size="sm"
        isPlaying={isPlaying}
        label={translate(`ulmera.right.info.${isPlaying ? "pause" : "play"}`)}
        disabled={fileId === null}
        onClick={() => fileId && void play(fileId)}
        className={isPlaying ? "bg-primary text-primary-foreground" : undefined}
      />
      <button
        type="button"
        onClick={row.onJump}
        className={`flex min-h-10 min-w-0 flex-1 items-center rounded-lg text-left ${focusRing}`}
      >
        <PanelRowText
          title={title}
          sub={joined(seconds ? formatPlayClock(seconds) : "", row.origin)}
        />
      </button>
    </div>
  );
}
