import { Volume1, Volume2, VolumeX } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { setUiSoundVolume, uiSounds, uiSoundVolume } from "@/shell/ui-sounds";
import { SliderRow } from "./SliderRow";

/** How loud the sounds of the interface are. */
export function UiSoundVolumeSetting() {
  const translate = useTranslate();
  const volume = useValue(uiSoundVolume);
  const hear = (chosen: number) => {
    // With the keyboard this comes before the change itself.
    setUiSoundVolume(chosen);
    uiSounds.messageSent.play(0.5);
  };
  return (
    <SliderRow
      label={translate("ulmera.settings.appearance.soundVolume.title")}
      start={volume === 0 ? <VolumeX /> : <Volume1 />}
      end={<Volume2 />}
      min={0}
      max={1}
      value={volume}
      onValueChange={setUiSoundVolume}
      onValueCommit={hear}
    />
  );
}
