/*
 * Builds the menu rows for a running stream from the participant's tracks and attributes and from
 * shared stores. It keeps no state of its own, so a row changes when the room or a store does, not
 * on the click itself. Changing the stream or its quality goes through busy.run, while the sound
 * switch acts directly on the track.
 */
import { activeCallSessionStore, screenTierStore } from "@/derived/calls/call-session";
import { useTranslate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import { useValue } from "@/lib/store/hooks";
import type { LocalMediaParticipant, MediaTrack } from "@/media/media-room";
import { streamAudioOf } from "@/media/sound-effect";
import { useAttribute, useTracks } from "@/media/use-media-room";
import { CallAttribute } from "@/schema/call-media";
import { Switch } from "@/ui/controls/Switch";
import {
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
} from "@/ui/menus/DropdownMenu";
import type { BusyMark } from "../busy-mark";
import { isAudioOnlyStreamStore } from "./app-audio";
import type { ScreenAudioMode } from "./screen-picker";
import { formatScreenTier } from "./screen-tiers";
import { changeStream, setStreamAudio, switchScreenTier } from "./share-screen";

/**
 * Being a full Record, this stops compiling when a mode is added without a text.
 */
const sourceTexts: Record<ScreenAudioMode, TextKey> = {
  app: "ulmera.calls.screenPicker.audioWindow",
  system: "ulmera.calls.screenPicker.audioSystem",
  none: "ulmera.calls.screenPicker.audioOff",
};

type Props = { local: LocalMediaParticipant; busy: BusyMark };

/** What can be changed about a running stream. */
export function StreamMenuRows({ local, busy }: Props) {
  const t = useTranslate();
  const sound = streamAudioOf(useTracks(local));
  const appTitle = useAttribute(local, CallAttribute.appTitle);
  // The title wins: with one set the source is "app" even while no sound track is found. Without
  // it, a stream sound track means "system", and neither means "none". An empty title, which is
  // what clearing the metadata writes, counts as no title.
  const source = appTitle ? "app" : sound ? "system" : "none";
  return (
    <>
      <DropdownMenuLabel className="font-normal text-sm normal-case tracking-normal">
        {t("ulmera.calls.screenPicker.audioSource")}: {t(sourceTexts[source])}
      </DropdownMenuLabel>
      <DropdownMenuSeparator />
      {source !== "none" && <StreamAudioRow sound={sound} />}
      <DropdownMenuItem onSelect={() => busy.run(() => changeStream(local))}>
        {t("ulmera.calls.screenPicker.changeStream")}
      </DropdownMenuItem>
      {!useValue(isAudioOnlyStreamStore) && <QualityRows local={local} busy={busy} />}
    </>
  );
}

/** The whole row is the switch, and the menu stays open. */
function StreamAudioRow({ sound }: { sound: MediaTrack | undefined }) {
  const t = useTranslate();
  // A missing track shows as off, and toggling then does nothing.
  const isOn = sound !== undefined && !sound.isMuted;
  const toggle = (event: Event) => {
    // Selecting an item would otherwise close the menu.
    event.preventDefault();
    // The room says what has become of it.
    if (sound) setStreamAudio(sound, !isOn).catch(() => {});
  };
  return (
    <DropdownMenuItem role="menuitemcheckbox" aria-checked={isOn} onSelect={toggle}>
      <span className="min-w-0 flex-1 truncate">{t("ulmera.calls.screenPicker.streamAudio")}</span>
      <Switch checked={isOn} tabIndex={-1} aria-hidden="true" className="pointer-events-none" />
    </DropdownMenuItem>
  );
}

function QualityRows({ local, busy }: Props) {
  const t = useTranslate();
  const policy = useValue(activeCallSessionStore)?.mediaPolicy;
  // Radio values are strings, so the number becomes text for the group and its items, and a choice
  // is turned back with Number: tier 2 travels as "2".
  const tier = useValue(screenTierStore);
  // With no session or an empty tier list, the separator and heading would stand above nothing.
  if (!policy?.screen.length) return null;
  return (
    <>
      <DropdownMenuSeparator />
      <DropdownMenuLabel>{t("ulmera.calls.screenPicker.quality")}</DropdownMenuLabel>
      <DropdownMenuRadioGroup
        value={String(tier)}
        onValueChange={(value) => busy.run(() => switchScreenTier(local, policy, Number(value)))}
      >
        {policy.screen.map((each) => (
          <DropdownMenuRadioItem key={each.tier} value={String(each.tier)}>
            {formatScreenTier(each)}
          </DropdownMenuRadioItem>
        ))}
      </DropdownMenuRadioGroup>
    </>
  );
}
