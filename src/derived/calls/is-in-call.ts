import { derived } from "@/lib/store/derived";
import { mediaRoomStore } from "@/media/media-room";
import { callStateStore } from "./call-session";

/**
 * The page takes part in a call or is on the way into one, also as that of a guest, who has no session.
 * Nothing may reload it.
 */
export const isInCallStore = derived(() => {
  const { activeSession, isConnecting } = callStateStore.get();
  return activeSession !== null || isConnecting || mediaRoomStore.get() !== null;
});
