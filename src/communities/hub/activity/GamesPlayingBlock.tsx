/*
 * Lists the games held in runningGames as one card, with a row for each game, and draws nothing
 * when there are none. The second line of each row names the user of this client, whose row is
 * looked up in users by selfId.
 */
import { Gamepad2 } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useRow, useValue } from "@/lib/store/hooks";
import { runningGames } from "@/shell/desktop/games";
import { displayName } from "@/text/names";
import { GameIcon } from "@/ui/controls/GameIcon";
import { HubBlockCard } from "./HubBlockCard";

/** The games that run on this computer. */
export function GamesPlayingBlock() {
  const translate = useTranslate();
  const games = useValue(runningGames);
  const { users, selfId } = ulmera().stores;
  // Has to stand above the early return: hooks must run in the same order on each render, also
  // while no game runs.
  const self = useRow(users, useValue(selfId));
  if (games.length === 0) return null;
  // Name and start time together make the key, so two runs of the same game stay separate rows.
  return (
    <HubBlockCard
      title={translate("ulmera.hub.activity.playing")}
      icon={<Gamepad2 />}
      count={games.length}
    >
      {games.map((game) => (
        <div
          key={`${game.name}:${game.startTime}`}
          className="flex min-h-13 items-center gap-3 text-sm"
        >
          <GameIcon game={game} size="md" />
          <span className="flex min-w-0 flex-1 flex-col">
            <span className="truncate font-semibold">{game.name}</span>
            <span className="truncate text-muted-foreground text-xs">
              {`${displayName(self)} · ${translate("ulmera.hub.activity.isPlaying")}`}
            </span>
          </span>
        </div>
      ))}
    </HubBlockCard>
  );
}
