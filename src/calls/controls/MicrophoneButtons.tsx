/*
 * Renders the microphone switch and, beside it, a menu with the hotkey, the input devices, the
 * gain and the noise filter. Switching the microphone or its device runs through the busy mark
 * shared with the rest of the bar, which disables both buttons meanwhile. Gain and filter settings
 * bypass that mark: they are read from stores and written by the setters of the microphone
 * settings. The filter rows appear only where NOISE_FILTER_RUNTIME is set.
 */
import { Mic, MicOff } from "lucide-react";
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { micAwaitedStore, micEnabledStore, toggleMicrophone } from "@/media/local-media";
import type { MediaRoom } from "@/media/media-room";
import {
  type FilterQuality,
  krispBvcStore,
  krispQualityStore,
  micGainStore,
  noiseFilterStore,
  setKrispBvc,
  setKrispQuality,
  setMicGain,
  writeNoiseFilterEnabled,
} from "@/media/microphone-settings";
import { NOISE_FILTER_RUNTIME, noiseFilterChoices } from "@/media/noise-filter";
import { hotkeyComboForId, hotkeyOverrides } from "@/shell/navigation/hotkeys";
import { Kbd } from "@/ui/controls/Kbd";
import {
  DropdownMenuCheckboxItem,
  DropdownMenuCustomRow,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
} from "@/ui/menus/DropdownMenu";
import { BarButton } from "../BarButton";
import type { BusyMark } from "../busy-mark";
import { VolumeSlider } from "../tiles/entry";
import { DeviceChoice, DeviceMenu } from "./DeviceMenu";
import type { Devices } from "./use-devices";

type Props = { room: MediaRoom; busy: BusyMark; devices: Devices };

export function MicrophoneButtons({ room, busy, devices }: Props) {
  const t = useTranslate();
  const isSent = useValue(micEnabledStore);
  // On as soon as the microphone is awaited, even if nothing is sent yet: awaited true and sent
  // false already shows the open microphone and offers to mute. It shows as off only when both are
  // false.
  const isOn = useValue(micAwaitedStore) || isSent;
  // Undefined until a device is chosen here; until then the list marks the one the room reports as
  // active.
  const [chosenId, setChosenId] = useState<string>();
  const choose = (deviceId: string) =>
    busy.run(async () => {
      // Off and on again would go on with the old one.
      await room.switchActiveDevice("audioinput", deviceId);
      // Reached only if the switch succeeded, so a failed one leaves the old mark. It comes before
      // the microphone is turned on, so the mark stays right even if that step fails.
      setChosenId(deviceId);
      // Choosing a device also turns the microphone on when it was off.
      await room.local.setMicrophoneEnabled(true);
    });
  return (
    <>
      <BarButton
        icon={isOn ? <Mic /> : <MicOff />}
        title={t(isOn ? "ulmera.middle.header.mute" : "ulmera.middle.header.unmute")}
        tone={isOn ? "plain" : "off"}
        disabled={busy.isBusy}
        onClick={() => busy.run(() => toggleMicrophone(room.local))}
      />
      <DeviceMenu
        title={t("ulmera.calls.mic.device")}
        disabled={busy.isBusy || devices.isListing}
        className="w-72"
      >
        <HotkeyHint />
        <DropdownMenuLabel>{t("ulmera.calls.mic.device")}</DropdownMenuLabel>
        <DeviceChoice
          devices={devices.microphones}
          chosenId={chosenId ?? room.activeDevice("audioinput")}
          onChoose={choose}
        />
        <DropdownMenuSeparator />
        <DropdownMenuCustomRow>
          <VolumeSlider
            value={useValue(micGainStore)}
            onValueChange={setMicGain}
            max={200}
            threshold={100}
            icon={<Mic />}
            label={t("ulmera.calls.mic.sensitivity")}
            participant={room.local}
          />
        </DropdownMenuCustomRow>
        {NOISE_FILTER_RUNTIME && <NoiseFilterRows />}
      </DeviceMenu>
    </>
  );
}

/** The keys that switch the microphone, where there are keys. */
function HotkeyHint() {
  const t = useTranslate();
  // Reading the overrides through useValue renders the hint again when somebody changes the keys,
  // so it shows the combination now in force.
  const combo = hotkeyComboForId("call.toggleMic", useValue(hotkeyOverrides));
  return (
    <div className="pointer-coarse:hidden">
      <div className="flex min-h-9 items-center gap-3 px-2.5 text-muted-foreground text-sm in-data-sheet:px-4">
        <span className="min-w-0 flex-1 truncate">{t("ulmera.calls.mic.toggleHotkey")}</span>
        <Kbd>{combo}</Kbd>
      </div>
      <DropdownMenuSeparator />
    </div>
  );
}

/**
 * Cancelling the select event keeps the menu open, so several filter settings can be changed in
 * one go.
 */
const stay = (event: Event) => event.preventDefault();

/**
 * The names end up in setKrispQuality through a cast, because the radio group hands back a plain
 * string. The compiler won't notice an entry here that is not a FilterQuality.
 */
const qualities = [
  { quality: "low", text: "ulmera.calls.mic.qualityLow" },
  { quality: "medium", text: "ulmera.calls.mic.qualityMedium" },
  { quality: "high", text: "ulmera.calls.mic.qualityHigh" },
] as const;

/** The switch, and of the rest what the filter can do. */
function NoiseFilterRows() {
  const t = useTranslate();
  // Gates the two finer settings: each shows only while the filter is on and noiseFilterChoices
  // offers it. Turning the filter off hides them but writes nothing to their stores here.
  const isOn = useValue(noiseFilterStore);
  const bvc = useValue(krispBvcStore);
  const quality = useValue(krispQualityStore);
  return (
    <>
      <DropdownMenuSeparator />
      <DropdownMenuCheckboxItem
        checked={isOn}
        onCheckedChange={writeNoiseFilterEnabled}
        onSelect={stay}
      >
        {t("ulmera.calls.mic.noiseFilter")}
      </DropdownMenuCheckboxItem>
      {isOn && noiseFilterChoices.backgroundVoices && (
        <DropdownMenuCheckboxItem checked={bvc} onCheckedChange={setKrispBvc} onSelect={stay}>
          {t("ulmera.calls.mic.bvc")}
        </DropdownMenuCheckboxItem>
      )}
      {isOn && noiseFilterChoices.quality && (
        <>
          <DropdownMenuLabel>{t("ulmera.calls.mic.quality")}</DropdownMenuLabel>
          <DropdownMenuRadioGroup
            value={quality}
            onValueChange={(next) => setKrispQuality(next as FilterQuality)}
          >
            {qualities.map(({ quality: each, text }) => (
              <DropdownMenuRadioItem key={each} value={each} onSelect={stay}>
                {t(text)}
              </DropdownMenuRadioItem>
            ))}
          </DropdownMenuRadioGroup>
        </>
      )}
    </>
  );
}
