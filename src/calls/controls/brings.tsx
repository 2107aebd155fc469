import { lazy, Suspense, useEffect } from "react";
import { useMediaRoom } from "@/media/use-media-room";
import type { Brings } from "@/shell/brings";
import { loadAhead } from "@/shell/load-ahead";
import { tellDeviceFailure } from "./device-failure";

const load = () => import("./RoomMicrophone");
const RoomMicrophone = lazy(() =>
  load().then(
    ({ RoomMicrophone }) => ({ default: RoomMicrophone }),
    // Without it the microphone is heard as it is.
    () => ({ default: () => null }),
  ),
);

/** What goes on as long as the page is in a room, whatever of the call is drawn. */
function RoomDevices() {
  const room = useMediaRoom();
  useEffect(
    () =>
      room?.listen((event) => {
        if (event.type === "deviceFailed" && event.device) {
          tellDeviceFailure(event.device, event.error);
        }
      }),
    [room],
  );
  return (
    room && (
      <Suspense>
        <RoomMicrophone room={room} />
      </Suspense>
    )
  );
}

export const brings: Brings = { aboveRoutes: [RoomDevices], work: [loadAhead({ load })] };
