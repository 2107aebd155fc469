/*
 * Lists the sounds of a call as tiles under a search field, split into a chat and a personal
 * section. The search text lives in the grid and narrows the sounds before they are split, and a
 * section without a match is left out. A press on a tile puts a short ring around it and hands the
 * sound to onPlay. Where nothing is left to list, a spinner or a message stands in its place.
 */
import { Plus } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { holdsSought } from "@/text/holds-sought";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { SearchInput } from "@/ui/controls/SearchInput";
import { Spinner } from "@/ui/controls/Spinner";
import { SoundTile } from "./SoundTile";
import type { CallSound } from "./sound-effects";
import { soundLabelEmoji, soundLabelName } from "./sound-label";

const texts = "ulmera.calls.soundEffects";

/** So long the button that was pressed has a ring. */
const ringMs = 320;

type Props = {
  sounds: readonly CallSound[];
  /**
   * When false, the tiles are disabled and a note appears below them, but the list can still be
   * searched.
   */
  canSend: boolean;
  /**
   * Matters only while there are no sounds at all: then a spinner stands in for the message that
   * the list is empty.
   */
  loading: boolean;
  onPlay: (sound: CallSound) => void;
  /**
   * The plus button is drawn only if this is given.
   */
  onAddSound?: (() => void) | undefined;
};

/** Sounds to choose from, those of the chat before the user's own. */
export function SoundGrid({ sounds, canSend, loading, onPlay, onAddSound }: Props) {
  const translate = useTranslate();
  const [query, setQuery] = useState("");
  // Spaces alone count as no search. The field itself keeps the text as typed.
  const wanted = query.trim();
  // The whole label is searched, not just the name that the tile shows.
  const found = sounds.filter(({ label }) => holdsSought(label, wanted));
  // The order here is the order on screen. As empty sections are dropped, their number also
  // decides about the headings: 3 chat sounds and no personal ones give one section without a
  // heading, 3 and 1 give two with headings.
  const sections = [
    { title: translate(`${texts}.chatSection`), source: "chat" },
    { title: translate(`${texts}.personalSection`), source: "personal" },
  ]
    .map(({ title, source }) => ({ title, of: found.filter((sound) => sound.source === source) }))
    .filter(({ of }) => of.length > 0);
  const search = translate(`${texts}.searchPlaceholder`);
  return (
    <>
      <div className="flex items-center gap-1">
        <SearchInput
          value={query}
          placeholder={search}
          aria-label={search}
          onChange={({ target }) => setQuery(target.value)}
        />
        {onAddSound && (
          <IconButton icon={<Plus />} title={translate(`${texts}.addSound`)} onClick={onAddSound} />
        )}
      </div>
      {sections.length > 0 ? (
        // Reaches beyond its content: rings mustn't be cut.
        <div className="-m-1 flex max-h-88 min-h-0 flex-col gap-3 overflow-y-auto overscroll-contain p-1">
          {sections.map(({ title, of }) => (
            <section key={title} aria-label={title} className="flex flex-col gap-2">
              {sections.length > 1 && (
                <h4 className="font-bold text-muted-foreground text-xs uppercase tracking-wider">
                  {title}
                </h4>
              )}
              <SoundTiles sounds={of} canSend={canSend} onPlay={onPlay} />
            </section>
          ))}
        </div>
      ) : (
        <p
          role="status"
          className="grid justify-items-center px-4 py-8 text-center text-muted-foreground"
        >
          {loading && sounds.length === 0 ? (
            <Spinner />
          ) : (
            translate(wanted && sounds.length > 0 ? `${texts}.noResults` : `${texts}.empty`)
          )}
        </p>
      )}
      {!canSend && sounds.length > 0 && (
        <p className="border-border border-t pt-3 text-center text-muted-foreground">
          {translate(`${texts}.noPermission`)}
        </p>
      )}
    </>
  );
}

type TilesProps = Pick<Props, "sounds" | "canSend" | "onPlay">;

/**
 * Each section has a ring and a timer of its own, so a press in one doesn't take away the ring in
 * the other.
 */
function SoundTiles({ sounds, canSend, onPlay }: TilesProps) {
  // Holds a file id, not a place in the list: if a section has the same file twice, both tiles get
  // the ring.
  const [ringed, setRinged] = useState<string | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // A timer that is still running when the tiles go away would otherwise fire for a component that
  // is gone.
  useEffect(() => () => clearTimeout(timer.current), []);
  const play = (sound: CallSound) => {
    // The old timer must go first, or it would cut the new ring short. With presses at 0 and 200
    // ms the ring stays until 520 ms, not 320.
    clearTimeout(timer.current);
    setRinged(sound.fileId);
    timer.current = setTimeout(() => setRinged(null), ringMs);
    onPlay(sound);
  };
  return (
    <div className="grid grid-cols-4 gap-1.5">
      {sounds.map((sound, index) => (
        <SoundTile
          // biome-ignore lint/suspicious/noArrayIndexKey: a pack may hold a file twice
          key={`${sound.fileId} ${index}`}
          emoji={soundLabelEmoji(sound.label)}
          name={soundLabelName(sound.label)}
          title={sound.label}
          disabled={!canSend}
          onClick={() => play(sound)}
          className={cn(
            "active:scale-90",
            ringed === sound.fileId && "shadow-[0_0_0_2px_hsl(var(--primary-text))]!",
          )}
        />
      ))}
    </div>
  );
}
