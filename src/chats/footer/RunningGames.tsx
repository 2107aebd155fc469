/*
 * Lists the detected running games in the footer and lets the user exclude one. The list slides in
 * while there is at least one game and folds between a one-line summary and full rows. Excluding
 * from a row only stores that game in RunningGames, which opens the confirmation dialog; the
 * exclusion itself is made there.
 */
import { ChevronUp, EyeOff } from "lucide-react";
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import type { RunningGame } from "@/lib/desktop-channels";
import { useRunningGames } from "@/shell/desktop/games";
import { cn } from "@/ui/cn";
import { GameIcon, GameIconStack } from "@/ui/controls/GameIcon";
import { IconButton } from "@/ui/controls/IconButton";
import { focusRing } from "@/ui/controls/styles";
import { ExcludeGameDialog } from "./ExcludeGameDialog";
import { SlideIn } from "./SlideIn";

/** What runs on this computer and others see the user play. */
export function RunningGames() {
  const games = useRunningGames();
  // Holds the game being asked about, with null for a closed dialog. It is kept here, beside the
  // list and not inside it, so the question can stay open even if the last game ends and the list
  // slides away.
  const [excluded, setExcluded] = useState<RunningGame | null>(null);
  return (
    <>
      <SlideIn open={games.length > 0} ms={180}>
        <GamesList games={games} onExclude={setExcluded} />
      </SlideIn>
      <ExcludeGameDialog game={excluded} onClose={() => setExcluded(null)} />
    </>
  );
}

/**
 * onExclude only asks for the confirmation; the row does not disappear because of the click
 * itself.
 */
type ListProps = { games: readonly RunningGame[]; onExclude: (game: RunningGame) => void };

function GamesList({ games, onExclude }: ListProps) {
  const t = useTranslate();
  const [isExpanded, setExpanded] = useState(false);
  // The games beyond the one named in the folded line: three games read as the first name and
  // "+2", a single one gives 0 and no suffix. An empty list gives -1, which the test for more than
  // 0 also hides.
  const more = games.length - 1;
  return (
    <div className={cn("border-border border-b text-sm", isExpanded && "pb-1.5")}>
      <button
        type="button"
        aria-label={t("ulmera.left.gameActivity.title")}
        aria-expanded={isExpanded}
        onClick={() => setExpanded(!isExpanded)}
        className={cn(
          "flex h-11 w-full items-center gap-2.5 rounded-t-2xl px-3.5 text-left hover:bg-tint-hover",
          focusRing,
        )}
      >
        {!isExpanded && <GameIconStack games={games} size="sm" />}
        <span className="min-w-0 flex-1 truncate font-semibold">
          {isExpanded && t("ulmera.left.gameActivity.expandedTitle")}
          {!isExpanded && games[0]?.name}
          {!isExpanded && more > 0 && ` +${more}`}
        </span>
        <ChevronUp
          aria-hidden="true"
          className={cn(
            "size-4 shrink-0 stroke-2 text-muted-foreground transition-transform duration-150",
            isExpanded && "rotate-180",
          )}
        />
      </button>
      {isExpanded && (
        <ul>
          {games.map((game) => (
            <li
              key={`${game.name}:${game.startTime}`}
              className="flex h-10 items-center gap-2.5 pr-2 pl-3.5"
            >
              <GameIcon game={game} />
              <span className="min-w-0 flex-1 truncate">{game.name}</span>
              <IconButton
                icon={<EyeOff />}
                size="sm"
                title={t("ulmera.left.gameActivity.exclude")}
                onClick={() => onExclude(game)}
              />
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
