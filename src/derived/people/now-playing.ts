import { type Activity, ActivityType } from "@proto/ulmera/v1/domain/activity_pb";

export type NowPlaying<Game> = {
  readonly main: Game;
  /** All of them, the main one first. */
  readonly games: readonly Game[];
  /** How many more there are. */
  readonly extra: number;
  readonly names: string;
};

/** What somebody plays, the game in front first; null for nothing. */
function nowPlayingOf<Game extends { name: string }>(
  games: readonly Game[],
  main = games[0],
): NowPlaying<Game> | null {
  if (!main?.name) return null;
  return {
    main,
    games: [main, ...games.filter((game) => game !== main)],
    extra: games.length - 1,
    names: games.map(({ name }) => name).join(", "),
  };
}

/** As others see it. */
export function playingOf(activities: readonly Activity[]): NowPlaying<Activity> | null {
  const games = activities.filter(({ type }) => type === ActivityType.PLAYING);
  return nowPlayingOf(
    games,
    games.find(({ foreground }) => foreground),
  );
}

/** As this computer sees it. */
export const runningOf = <Game extends { name: string }>(games: readonly Game[]) =>
  nowPlayingOf(games);
