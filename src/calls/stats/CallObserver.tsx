import { useEffect } from "react";
import { useMediaRoom } from "@/media/use-media-room";
import { observeCallRoom } from "./observe-call-room";

/** Draws nothing. Records how the call goes, for the room that the page is in. */
export function CallObserver({ callId }: { callId: string | null }) {
  const room = useMediaRoom();
  useEffect(() => (room ? observeCallRoom(room, callId) : undefined), [room, callId]);
  return null;
}
