import { useEffect } from "react";
import type { MediaRoom } from "@/derived/calls/media-room";
import { useTrack } from "@/derived/calls/use-media-room";
import { useValue } from "@/lib/store/hooks";
import { tellDeviceFailure } from "./device-failure";
import { noiseFilterStore, readNoiseFilter } from "./noise-filter-flag";
import { useMicPipeline } from "./use-mic-pipeline";

/** What goes on as long as the page is in a room, whatever of the call is drawn. */
export function RoomDevices({ room }: { room: MediaRoom }) {
  useEffect(() => {
    readNoiseFilter();
    return room.listen((event) => {
      if (event.type === "deviceFailed" && event.device) {
        tellDeviceFailure(event.device, event.error);
      }
    });
  }, [room]);
  useMicPipeline(useTrack(room.local, "microphone"), useValue(noiseFilterStore));
  return null;
}
