/*
 * Shows the controls of a screen share in the call bar. Whether a stream runs decides between two
 * sets of buttons: one to start, with shortcuts for running games, and one to stop or change it.
 * Their actions go through the busy mark passed in, which also disables the buttons meanwhile.
 * Beside that, a watch on the processor load can lower the quality of the running share.
 */
import type { ScreenTierPolicy } from "@proto/ulmera/v1/domain/call_pb";
import { ChevronUp, MonitorUp, ScreenShareOff } from "lucide-react";
import { AnimatePresence, motion } from "motion/react";
import { useCallback } from "react";
import { toast } from "sonner";
import { activeCallSessionStore, screenTierStore } from "@/derived/calls/call-session";
import { translate, useTranslate } from "@/i18n/i18n";
import type { RunningGame } from "@/lib/desktop-channels";
import { useValue } from "@/lib/store/hooks";
import { screenShareEnabledStore } from "@/media/local-media";
import type { LocalMediaParticipant } from "@/media/media-room";
import { runningGames } from "@/shell/desktop/games";
import { GameIcon, GameIconStack } from "@/ui/controls/GameIcon";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from "@/ui/menus/DropdownMenu";
import { BarButton, BarGroup } from "../BarButton";
import type { BusyMark } from "../busy-mark";
import { isAudioOnlyStreamStore, isStreamingStore } from "./app-audio";
import { StreamBarsIcon } from "./StreamBarsIcon";
import { StreamMenuRows } from "./StreamMenuRows";
import { formatScreenTier } from "./screen-tiers";
import { streamGame, switchScreenTier, toggleScreenShare } from "./share-screen";
import { useCpuStepDown } from "./use-cpu-step-down";

type Props = { local: LocalMediaParticipant; busy: BusyMark };

/** Begins and ends the sharing of a screen, and changes it meanwhile. */
export function ScreenButtons({ local, busy }: Props) {
  // Called outside the choice below, so the watch stays in place when the buttons change between
  // starting and running.
  useStepDown(local);
  return (
    <BarGroup>
      {useValue(isStreamingStore) ? (
        <RunningStream local={local} busy={busy} />
      ) : (
        <StreamStart local={local} busy={busy} />
      )}
    </BarGroup>
  );
}

/** A computer that can't keep up shares in a lower quality, and says so. */
function useStepDown(local: LocalMediaParticipant): void {
  // The policy comes with the session, so without a call there is none.
  const policy = useValue(activeCallSessionStore)?.mediaPolicy ?? null;
  // The function stays the same between renders until the participant or the policy changes.
  const onStepDown = useCallback(
    (lower: ScreenTierPolicy) => {
      // The switch isn't awaited: the message below appears at once, and it names the lower tier,
      // not the one that was running.
      if (policy) void switchScreenTier(local, policy, lower.tier);
      const profile = formatScreenTier(lower);
      toast(translate("ulmera.calls.screenPicker.qualityReduced", { profile }));
    },
    [local, policy],
  );
  // This is the state of the screen share itself, while the buttons go by isStreamingStore.
  const isActive = useValue(screenShareEnabledStore);
  const tier = useValue(screenTierStore);
  useCpuStepDown({ participant: local, isActive, policy, tier, onStepDown });
}

/**
 * One button ends the stream, the arrow next to it opens a menu to change it. A stream of sound
 * alone gets moving bars as its icon, since no screen is shown.
 */
function RunningStream({ local, busy }: Props) {
  const t = useTranslate();
  const isAudioOnly = useValue(isAudioOnlyStreamStore);
  return (
    <>
      <BarButton
        icon={isAudioOnly ? <StreamBarsIcon /> : <ScreenShareOff />}
        title={t("ulmera.calls.screenPicker.stopStream")}
        tone="on"
        disabled={busy.isBusy}
        onClick={() => busy.run(() => toggleScreenShare(local))}
      />
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <BarButton
            icon={<ChevronUp />}
            title={t("ulmera.calls.screenPicker.title")}
            tone="quiet"
            isArrow
            disabled={busy.isBusy}
          />
        </DropdownMenuTrigger>
        <DropdownMenuContent side="top" align="center" sideOffset={8} className="w-68">
          <StreamMenuRows local={local} busy={busy} />
        </DropdownMenuContent>
      </DropdownMenu>
    </>
  );
}

/**
 * The big button leaves the choice of a screen to toggleScreenShare. Games get a shortcut
 * depending on their number: none without a game, a button for exactly one, a menu for two or
 * more. The single button fades in and out, but one that is there from the start appears without
 * that.
 */
function StreamStart({ local, busy }: Props) {
  const t = useTranslate();
  const games = useValue(runningGames);
  // Undefined when no game runs, which is why the button below checks for it besides the count.
  const [game] = games;
  // Only the name of the game is handed on; the busy mark holds the buttons until the start is
  // through.
  const stream = ({ name }: RunningGame) => busy.run(() => streamGame(local, name));
  return (
    <>
      <BarButton
        icon={<MonitorUp />}
        title={t("ulmera.calls.screenPicker.chooseScreen")}
        disabled={busy.isBusy}
        onClick={() => busy.run(() => toggleScreenShare(local))}
      />
      {games.length > 1 && <GamesMenu games={games} busy={busy} onChoose={stream} />}
      <AnimatePresence initial={false}>
        {games.length === 1 && game && (
          <motion.div
            key={game.name}
            initial={{ opacity: 0, scale: 0.8 }}
            animate={{ opacity: 1, scale: 1 }}
            exit={{ opacity: 0, scale: 0.8 }}
            transition={{ duration: 0.2, ease: [0.4, 0, 0.2, 1] }}
          >
            <BarButton
              icon={<GameIcon game={game} className="size-6" />}
              title={t("ulmera.calls.screenPicker.streamGame", { name: game.name })}
              disabled={busy.isBusy}
              onClick={() => stream(game)}
              className="first:rounded-l-none"
            />
          </motion.div>
        )}
      </AnimatePresence>
    </>
  );
}

/**
 * Limits the icons on the button, not the menu: with five games the button shows three of them and
 * the menu lists all five.
 */
const mostIcons = 3;

type GamesProps = {
  games: readonly RunningGame[];
  busy: BusyMark;
  onChoose: (game: RunningGame) => void;
};

/**
 * Rows are told apart by name and start time, so two running copies of a game with different start
 * times each keep a row.
 */
function GamesMenu({ games, busy, onChoose }: GamesProps) {
  const t = useTranslate();
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <BarButton
          icon={<GameIconStack games={games.slice(0, mostIcons)} spreadOnHover />}
          title={t("ulmera.calls.screenPicker.title")}
          disabled={busy.isBusy}
          className="group w-auto px-3.5"
        />
      </DropdownMenuTrigger>
      <DropdownMenuContent side="top" align="center" sideOffset={8} className="min-w-56 max-w-80">
        {games.map((game) => (
          <DropdownMenuItem key={`${game.name}:${game.startTime}`} onSelect={() => onChoose(game)}>
            <GameIcon game={game} />
            <span className="min-w-0 flex-1 truncate">{game.name}</span>
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
