import { useEffect } from "react";
import { useValue } from "@/lib/store/hooks";
import type { MediaRoom } from "@/media/media-room";
import { noiseFilterStore, readNoiseFilterEnabled } from "@/media/microphone-settings";
import { useTrack } from "@/media/use-media-room";
import { useMicPipeline } from "@/media/use-mic-pipeline";

/** Draws nothing: the microphone goes through its pipeline. */
export function RoomMicrophone({ room }: { room: MediaRoom }) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each call begins with what is stored
  useEffect(() => void readNoiseFilterEnabled(), [room]);
  useMicPipeline(useTrack(room.local, "microphone"), useValue(noiseFilterStore));
  return null;
}
