/*
 * Draws the strip for the track that is playing: play or pause, title and time, speed, close and a
 * seek bar. The track comes from the parent, while position, duration and speed are read from the
 * player's store, so the strip renders anew as they change. Presses go straight to the player's
 * functions and come back through that store; only a press on the title leaves the player alone
 * and opens the message.
 */
import { X } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { requestJump } from "@/shell/navigation/jump-request";
import { selectChat } from "@/shell/navigation/select-chat";
import { formatPlayClock } from "@/text/clocks";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { focusRing } from "@/ui/controls/styles";
import { HeaderStripRow } from "../header-strip/HeaderStripRow";
import {
  type AudioTrack,
  audioPlayerStateStore,
  seekAudio,
  stopAudioPlayer,
  togglePlayback,
} from "./audio-player";
import { PlayDisc } from "./PlayDisc";
import { RateButton } from "./RateButton";
import { SeekBar } from "./SeekBar";
import { playedPart } from "./use-playback";

/** Shows the message. Where no list has it, the request waits for one. */
function openTrack({ timelineId, msgId }: AudioTrack): void {
  // Chats are keyed by their own id, so the one with this timeline has to be searched for; the
  // first match is enough.
  for (const [chatId, chat] of ulmera().stores.chats.entries()) {
    // The track holds its timeline id as text, so the chat's id is converted before comparing.
    if (uuidToString(chat.timelineId) !== timelineId) continue;
    selectChat(chatId);
    break;
  }
  // Runs even if no chat matched, and after `selectChat` if one did.
  requestJump(msgId, timelineId);
}

/** What is playing, and what one can do with it. */
export function PlayedTrack({ track }: { track: AudioTrack }) {
  const translate = useTranslate();
  // The seek bar works in parts of the whole: a press at 0.25 with a duration of 200 seeks to 50.
  // While the duration is 0 there is nothing to multiply, so no `onSeek` is passed.
  const { playing, currentTime, duration, rate } = useValue(audioPlayerStateStore);
  // The row is `relative` because the seek bar is placed along its bottom edge. The bar overlaps
  // the controls there, and their `z-1` keeps them on top and pressable.
  return (
    <HeaderStripRow
      className="relative h-13 pr-2 pl-3"
      icon={
        <PlayDisc
          size="sm"
          className="z-1"
          isPlaying={playing}
          label={translate(`ulmera.right.info.${playing ? "pause" : "play"}`)}
          onClick={togglePlayback}
        />
      }
      content={
        <button
          type="button"
          onClick={() => openTrack(track)}
          className={cn("min-w-0 flex-1 rounded-sm text-left", focusRing)}
        >
          <span className="block truncate font-semibold text-sm leading-4.5">{track.title}</span>
          <span className="block truncate text-muted-foreground text-xs tabular-nums">
            {[formatPlayClock(currentTime), track.subtitle].filter(Boolean).join(" · ")}
          </span>
        </button>
      }
      controls={
        <>
          <RateButton rate={rate} className="z-1 h-6 px-2 text-xs" />
          <IconButton
            size="sm"
            icon={<X />}
            title={translate("ulmera.right.info.close")}
            onClick={stopAudioPlayer}
            className="z-1"
          />
          <SeekBar
            aria-label={track.title}
            progress={playedPart(currentTime, duration)}
            onSeek={duration > 0 ? (part) => seekAudio(part * duration) : undefined}
            inset={12}
            // Room for the pointer above the line, but not over the buttons.
            className="absolute inset-x-0 bottom-0 flex h-4 flex-col justify-end"
          />
        </>
      }
    />
  );
}
