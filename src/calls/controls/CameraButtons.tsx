/*
 * Renders the camera switch and, beside it, a menu for the speaker. Both actions run through the
 * busy mark passed in by the bar, and both buttons are disabled while it is busy.
 */
import { Video, VideoOff } from "lucide-react";
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { cameraEnabledStore } from "@/media/local-media";
import type { MediaRoom } from "@/media/media-room";
import { BarButton } from "../BarButton";
import type { BusyMark } from "../busy-mark";
import { DeviceChoice, DeviceMenu } from "./DeviceMenu";
import type { Devices } from "./use-devices";

type Props = { room: MediaRoom; busy: BusyMark; devices: Devices };

/** The camera, and beside it what the others are heard with. */
export function CameraButtons({ room, busy, devices }: Props) {
  const t = useTranslate();
  const isOn = useValue(cameraEnabledStore);
  // Undefined until somebody chooses here; until then the menu marks the device the room reports
  // as active. Setting it also renders the menu again with the new mark.
  const [speakerId, setSpeakerId] = useState<string>();
  const chooseSpeaker = (deviceId: string) =>
    busy.run(async () => {
      // The mark moves only after the switch has succeeded. If the switch rejects, the next line
      // is not reached and the former speaker stays marked.
      await room.switchActiveDevice("audiooutput", deviceId);
      setSpeakerId(deviceId);
    });
  return (
    <>
      <BarButton
        icon={isOn ? <Video /> : <VideoOff />}
        title={t("ulmera.calls.controls.camera")}
        aria-pressed={isOn}
        tone={isOn ? "plain" : "off"}
        disabled={busy.isBusy}
        onClick={() => busy.run(() => room.local.setCameraEnabled(!isOn))}
      />
      <DeviceMenu
        title={t("ulmera.calls.controls.speaker")}
        // Some browsers leave the choice to the system and list none.
        disabled={busy.isBusy || devices.isListing || devices.speakers.length === 0}
        className="w-60"
      >
        <DeviceChoice
          devices={devices.speakers}
          chosenId={speakerId ?? room.activeDevice("audiooutput")}
          onChoose={chooseSpeaker}
        />
      </DeviceMenu>
    </>
  );
}
