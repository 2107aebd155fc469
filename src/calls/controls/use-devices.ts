import { useEffect, useState } from "react";
import { translate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import { useValue } from "@/lib/store/hooks";
import { micEnabledStore } from "@/media/local-media";
import type { MediaRoom } from "@/media/media-room";

export type Device = { readonly deviceId: string; readonly label: string };

export type Devices = {
  readonly microphones: readonly Device[];
  readonly speakers: readonly Device[];
  readonly isListing: boolean;
};

const none: Devices = { microphones: [], speakers: [], isListing: false };

/** Browsers name no device, and give it no id, until the user has allowed one. */
const named = (devices: readonly MediaDeviceInfo[], kind: MediaDeviceKind, unnamed: TextKey) =>
  devices.flatMap(({ kind: itsKind, deviceId, label }) => {
    if (itsKind !== kind || !deviceId) return [];
    return { deviceId, label: label || translate(unnamed, { id: deviceId.slice(0, 8) }) };
  });

async function listDevices(): Promise<Devices> {
  const devices = await navigator.mediaDevices.enumerateDevices();
  return {
    microphones: named(devices, "audioinput", "ulmera.calls.controls.unnamedMic"),
    speakers: named(devices, "audiooutput", "ulmera.calls.controls.unnamedSpeaker"),
    isListing: false,
  };
}

/** What can be heard with and spoken into; looked up again once a microphone has run. */
export function useDevices(room: MediaRoom | null): Devices {
  const [devices, setDevices] = useState(none);
  const isMicOn = useValue(micEnabledStore);
  const [hasMicRun, setMicRun] = useState(isMicOn);
  if (isMicOn && !hasMicRun) setMicRun(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them may have brought names
  useEffect(() => {
    let isOver = false;
    const show = (change: (before: Devices) => Devices) => {
      if (!isOver) setDevices(change);
    };
    show((before) => ({ ...before, isListing: true }));
    listDevices()
      .then((listed) => show(() => listed))
      // Without a list the last one stays.
      .catch(() => show((before) => ({ ...before, isListing: false })));
    return () => {
      isOver = true;
    };
  }, [room, hasMicRun]);
  return devices;
}
