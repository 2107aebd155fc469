/*
 * Shows the icon and name of the game that a user is playing, a long name cut short, and renders
 * nothing when there is no game.
 */
import { cn } from "@/ui/cn";
import { ActivityAppIcon } from "@/widgets/activity/ActivityAppIcon";
import { useGame } from "./use-person";

/** What somebody plays just now. */
export function GameLine({ userId, className }: { userId: string; className?: string }) {
  const game = useGame(userId);
  if (!game) return null;
  return (
    <span className={cn("flex min-w-0 items-center gap-1.5 text-(length:--line-text)", className)}>
      <ActivityAppIcon activity={game} />
      <span className="max-w-30 truncate">{game.name}</span>
    </span>
  );
}
