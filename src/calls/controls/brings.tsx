import { lazy, Suspense } from "react";
import { useMediaRoom } from "@/derived/calls/use-media-room";
import type { Brings } from "@/shell/brings";

const RoomDevices = lazy(() =>
  import("./RoomDevices").then(
    ({ RoomDevices }) => ({ default: RoomDevices }),
    // Without it the microphone is heard as it is.
    () => ({ default: () => null }),
  ),
);

function RoomDevicesMount() {
  const room = useMediaRoom();
  return (
    room && (
      <Suspense>
        <RoomDevices room={room} />
      </Suspense>
    )
  );
}

export const brings: Brings = { aboveRoutes: [RoomDevicesMount] };
