import { useEffect } from "react";
import { useMediaRoom } from "@/media/use-media-room";
import { wireCallRoom } from "./wire-call-room";

/** Draws nothing. Stands beside every view of a call, once for the room that the page is in. */
export function CallSessionWiring({ callId }: { callId: string | null }) {
  const room = useMediaRoom();
  useEffect(() => (room ? wireCallRoom(room, callId) : undefined), [room, callId]);
  return null;
}
