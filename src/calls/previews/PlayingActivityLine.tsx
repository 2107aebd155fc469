/*
 * Shows the games from a user's presence as a few icons and the name of the main one, with all the
 * details chosen by `playingOf`. A user without presence counts as having no activities, and then
 * nothing is drawn.
 */
import { ulmera } from "@/client/current-client";
import { playingOf } from "@/derived/people/now-playing";
import { useRow } from "@/lib/store/hooks";
import { StackedIcons } from "@/ui/controls/StackedIcons";
import { Tooltip } from "@/ui/controls/Tooltip";
import { ActivityAppIcon } from "@/widgets/activity/ActivityAppIcon";

const shownIcons = 3;

/** What somebody plays meanwhile, the game in front first. */
export function PlayingActivityLine({ userId }: { userId: string }) {
  const activities = useRow(ulmera().stores.presence, userId)?.activities ?? [];
  const playing = playingOf(activities);
  if (!playing) return null;
  const { games, extra, names } = playing;
  // Three icons at most, whatever `extra` says. The index in the key keeps two games of the same
  // name apart.
  const icons = games.slice(0, shownIcons).map((game, index) => ({
    key: `${game.name}:${index}`,
    icon: <ActivityAppIcon activity={game} />,
  }));
  return (
    <Tooltip label={names}>
      <span className="ml-auto flex min-w-0 items-center gap-1.5 text-muted-foreground text-xs">
        <StackedIcons items={icons} />
        <span className="truncate">
          {playing.main.name}
          {extra > 0 && ` +${extra}`}
        </span>
      </span>
    </Tooltip>
  );
}
