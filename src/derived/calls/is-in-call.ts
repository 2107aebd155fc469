import { derived } from "@/lib/store/derived";
import { activeCallSessionStore } from "./call-session";
import { mediaRoomStore } from "./media-room";

/** The page takes part in a call, also as that of a guest, who has no session. Nothing may reload it. */
export const isInCallStore = derived(
  () => activeCallSessionStore.get() !== null || mediaRoomStore.get() !== null,
);
