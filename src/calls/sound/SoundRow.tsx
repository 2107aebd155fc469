/*
 * Draws one sound of a pack as a list row with buttons to edit, play and remove it and a line to
 * seek in it. The row holds no playback state: whether it plays and where it stands come from the
 * parent, and presses go back through the callbacks. Only the seek line remembers something, the
 * length of the sound, so that it stays on show after playing has ended.
 */
import type { Sound } from "@proto/ulmera/v1/domain/media_pb";
import { Play, Square, Trash2 } from "lucide-react";
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { formatPlayClock } from "@/text/clocks";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { Slider } from "@/ui/controls/Slider";
import { focusRing } from "@/ui/controls/styles";
import { emojiFont } from "@/ui/emoji/emoji-font";
import { isStrayClick } from "@/ui/stray-click";
import { soundLabelEmoji, soundLabelName } from "./sound-label";
import type { SoundPosition } from "./use-sound-preview";

type Props = {
  sound: Sound;
  isPlaying: boolean;
  /** Of the sound that plays. */
  position: SoundPosition | null;
  readOnly: boolean;
  /**
   * Called only while this row's sound plays and its length is known, as the slider is disabled
   * otherwise.
   */
  onSeek: (seconds: number) => void;
  onTogglePlay: () => void;
  onEdit: () => void;
  onRemove: () => void;
};

/** A sound of a pack that is being edited. */
export function SoundRow(props: Props) {
  const { sound, isPlaying, position, readOnly, onTogglePlay, onEdit, onRemove } = props;
  const translate = useTranslate();
  // Shared by the emoji and the name, which both open the same editing and are both disabled when
  // the pack is read-only. `as const` keeps the type a literal "button", which the element's props
  // demand.
  const edit = {
    type: "button",
    "aria-label": translate("ulmera.soundboard.edit.title"),
    disabled: readOnly,
    onClick: onEdit,
  } as const;
  return (
    <li
      data-sound={isPlaying ? "playing" : "idle"}
      className="group/sound flex min-h-13 items-center gap-2.5 py-2"
    >
      <button
        {...edit}
        className={cn(
          "grid size-9 shrink-0 place-items-center rounded-md bg-tint-hover text-lg leading-none",
          emojiFont,
          focusRing,
          isPlaying && "motion-safe:animate-pulse shadow-[0_0_0_2px_hsl(var(--primary-text))]!",
        )}
      >
        {soundLabelEmoji(sound.label)}
      </button>
      {/* In a narrow window the line stands below the name, and only while it moves. */}
      <span className="flex min-w-0 flex-1 gap-x-2.5 max-sm:flex-col sm:items-center">
        <button
          {...edit}
          className={cn(
            "min-w-0 truncate rounded-sm text-left font-semibold text-sm sm:w-34 sm:max-w-40 sm:shrink-0",
            focusRing,
            isPlaying && "text-primary-text",
          )}
        >
          {soundLabelName(sound.label) || translate("ulmera.settings.packs.unnamed")}
        </button>
        <SeekLine {...props} position={position} />
      </span>
      <span className="flex shrink-0">
        <IconButton
          size="sm"
          icon={isPlaying ? <Square fill="currentColor" /> : <Play fill="currentColor" />}
          title={translate(`ulmera.settings.packs.${isPlaying ? "stopPreview" : "playPreview"}`)}
          onClick={onTogglePlay}
        />
        {!readOnly && (
          <IconButton
            size="sm"
            variant="danger"
            icon={<Trash2 />}
            title={translate("ulmera.soundboard.edit.remove")}
            onClick={(event) => !isStrayClick(event) && onRemove()}
          />
        )}
      </span>
    </li>
  );
}

/** How far the sound is. How long it is shows once it was played: nobody knows before. */
function SeekLine({
  isPlaying,
  position,
  onSeek,
}: Pick<Props, "isPlaying" | "position" | "onSeek">) {
  const translate = useTranslate();
  // The longest-lived fact about the sound: the position may turn null when playing stops, but
  // this stays. 0 means that the length isn't known yet.
  const [known, setKnown] = useState(0);
  // Without a position both count as 0, which puts the slider back at its start.
  const { current, duration } = position ?? { current: 0, duration: 0 };
  // Setting state while rendering makes React render again at once with the new length. The
  // comparison with `known` ends that after one round, and the test for more than 0 keeps the old
  // length when playing stops: 4.2 stays 4.2 when the duration falls back to 0.
  if (duration > 0 && duration !== known) setKnown(duration);
  // Gives the slider a range above 0 while the length is unknown. The value is capped to it, so a
  // position of 4.3 in a sound of 4.2 seconds is drawn at 4.2.
  const length = known || 1;
  // Digits of equal width, and a fixed column in wider windows, keep the slider from shifting as
  // the time runs. In narrow windows the whole line hides by the row's data-sound attribute, so
  // the two must keep the same words.
  const time = "shrink-0 text-muted-foreground text-xs tabular-nums sm:w-8";
  return (
    <span className="flex min-w-0 items-center gap-2.5 max-sm:group-data-[sound=idle]/sound:hidden sm:flex-1">
      <time className={cn(time, "text-right")}>{formatPlayClock(current)}</time>
      <Slider
        aria-label={translate("ulmera.settings.packs.seek")}
        aria-valuetext={formatPlayClock(current)}
        max={length}
        step={0.1}
        value={[Math.min(current, length)]}
        disabled={!isPlaying || duration === 0}
        onValueChange={([seconds = 0]) => onSeek(seconds)}
        className="min-w-8 data-disabled:[&_[data-slot=slider-thumb]]:hidden"
      />
      <time className={time}>{known > 0 && formatPlayClock(known)}</time>
    </span>
  );
}
