/*
 * Lays a small label with the name over a participant's picture, followed by the game, the marks
 * and a sign for a muted microphone. The tile's size decides how much of it fits, and a maximized
 * tile moves the label clear of the call's bar.
 */
import { MicOff } from "lucide-react";
import type { MediaParticipant } from "@/media/media-room";
import { useIsMuted } from "@/media/use-media-room";
import { cn } from "@/ui/cn";
import { DisplayName } from "@/ui/peer/DisplayName";
import { GameLine } from "./GameLine";
import { NameMarks } from "./NameMarks";
import { isRoomy, useTileSize } from "./tile-size";
import { usePerson } from "./use-person";

type Props = { participant: MediaParticipant; isMaximized: boolean };

/** Whose picture it is. */
export function NameBadge({ participant, isMaximized }: Props) {
  // Without a known user the plain name is written instead.
  const { user, name } = usePerson(participant);
  // At "xs" the game is left out, while the marks and the muted sign stay.
  const size = useTileSize();
  const isMuted = useIsMuted(participant);
  // A roomy tile lets the name run to two and a half times the width before it is cut.
  const isLarge = isRoomy(size);
  return (
    <div
      className={cn(
        "absolute flex in-data-tiny:hidden h-(--badge-height) max-w-[calc(100%-2*var(--tile-edge))] items-center gap-1.5 rounded-md bg-overlay/55 px-(--badge-pad) font-semibold text-(length:--badge-text) text-overlay-foreground [&>svg]:size-(--badge-icon) [&>svg]:shrink-0 [&>svg]:stroke-2 [&_[data-slot=verified-badge]]:text-current",
        // In full it stands above the bar, and above the strip of the others where that is so wide.
        isMaximized
          ? "right-6 bottom-[max(var(--call-bar,84px)+20px,var(--covered-right,0px)+12px)]"
          : "right-(--tile-edge) bottom-(--tile-edge)",
      )}
    >
      <span className={isLarge ? "max-w-50 truncate" : "max-w-20 truncate"}>
        {user ? <DisplayName user={user} /> : name}
      </span>
      {size !== "xs" && <GameLine userId={participant.identity} className="font-normal" />}
      <NameMarks participant={participant} />
      {isMuted && <MicOff aria-hidden="true" />}
    </div>
  );
}
