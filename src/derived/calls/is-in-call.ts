import { derived } from "@/lib/store/derived";
import { mediaRoomStore } from "@/media/media-room";
import { activeCallSessionStore } from "./call-session";

/** The page takes part in a call, also as that of a guest, who has no session. Nothing may reload it. */
export const isInCallStore = derived(
  () => activeCallSessionStore.get() !== null || mediaRoomStore.get() !== null,
);
