/*
 * Draws one row naming the game somebody plays, or nothing when no game is known. Activities from
 * the presence store come first; the games found running on this computer count only on the user's
 * own card, and only when presence names none. The source that wins supplies the name, the number
 * of further games and the hover text, while the icon is drawn differently for each source.
 */
import { Gamepad2 } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { playingOf, runningOf } from "@/derived/people/now-playing";
import { useTranslate } from "@/i18n/i18n";
import { useRow, useValue } from "@/lib/store/hooks";
import { runningGames } from "@/shell/desktop/games";
import { GameIcon } from "@/ui/controls/GameIcon";
import { IconTile } from "@/ui/controls/IconTile";
import { ActivityAppIcon } from "@/widgets/activity/ActivityAppIcon";

type Props = { userId: string; isSelf?: boolean };

/** What somebody plays. The user also sees what only this computer knows of. */
export function NowPlayingSection({ userId, isSelf = false }: Props) {
  const translate = useTranslate();
  const presence = useRow(ulmera().stores.presence, userId);
  const detected = useValue(runningGames);
  const seen = playingOf(presence?.activities ?? []);
  // Stays null as soon as presence names a game, so the two sources never mix and at most one of
  // the three icons below is drawn.
  const own = isSelf && !seen ? runningOf(detected) : null;
  const playing = seen ?? own;
  if (!playing) return null;
  return (
    <section
      title={playing.names}
      className="flex items-center gap-3 rounded-2xl bg-tint-rest px-4 py-3"
    >
      {seen && <ActivityAppIcon activity={seen.main} size="lg" />}
      {own?.main.iconBase64 && <GameIcon game={own.main} className="size-10 rounded-xl" />}
      {own && !own.main.iconBase64 && <IconTile icon={<Gamepad2 />} size="md" />}
      <div className="min-w-0">
        <p className="truncate font-semibold">
          {playing.main.name}
          {playing.extra > 0 && ` +${playing.extra}`}
        </p>
        <p className="text-muted-foreground text-xs">{translate("ulmera.profile.playingNow")}</p>
      </div>
    </section>
  );
}
