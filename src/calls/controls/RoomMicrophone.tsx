import { useEffect } from "react";
import { useDerived, useValue } from "@/lib/store/hooks";
import type { MediaRoom } from "@/media/media-room";
import {
  micGainStore,
  noiseFilterStore,
  readNoiseFilterEnabled,
} from "@/media/microphone-settings";
import { useTrack } from "@/media/use-media-room";
import { useMicPipeline } from "@/media/use-mic-pipeline";

/** Draws nothing: the microphone goes through its pipeline. */
export function RoomMicrophone({ room }: { room: MediaRoom }) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each call begins with what is stored
  useEffect(() => void readNoiseFilterEnabled(), [room]);
  const track = useTrack(room.local, "microphone");
  // A pipeline that can't run yet would send silence, which is only right for a gain of nothing.
  const isReady = useDerived(() => room.isSoundOn.get() || micGainStore.get() === 0, [room]);
  useMicPipeline(isReady ? track : undefined, useValue(noiseFilterStore));
  return null;
}
