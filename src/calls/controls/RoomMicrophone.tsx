import { useEffect } from "react";
import type { MediaRoom } from "@/derived/calls/media-room";
import { useTrack } from "@/derived/calls/use-media-room";
import { useValue } from "@/lib/store/hooks";
import { noiseFilterStore, readNoiseFilter } from "./noise-filter-flag";
import { useMicPipeline } from "./use-mic-pipeline";

/** Draws nothing: the microphone goes through its pipeline. */
export function RoomMicrophone({ room }: { room: MediaRoom }) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each call begins with what is stored
  useEffect(readNoiseFilter, [room]);
  useMicPipeline(useTrack(room.local, "microphone"), useValue(noiseFilterStore));
  return null;
}
