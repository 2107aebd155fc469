import { derived } from "@/lib/store/derived";
import { ValueStore } from "@/lib/store/value-store";
import { whenTrue } from "@/lib/store/when-true";
import { mediaRoomStore } from "@/media/media-room";
import { callStateStore } from "./call-session";

/** Code of the call can't be had before the page begins anew. */
const isCodeMissing = new ValueStore(false);

/**
 * The page takes part in a call or is on the way into one, also as that of a guest, who has no session.
 * Nothing may reload it.
 */
export const isInCallStore = derived(() => {
  const { activeSession, isConnecting } = callStateStore.get();
  const hasCall = activeSession !== null && !isCodeMissing.get();
  return hasCall || isConnecting || mediaRoomStore.get() !== null;
});

const isAnswered = derived(() => !callStateStore.get().isConnecting);

/**
 * Loads what no call can do without. Where it can't be had, the page may reload although the service has
 * let the user in: the next one comes back into the call by itself.
 */
export async function loadForCall<Part>(load: () => Promise<Part>): Promise<Part> {
  try {
    const part = await load();
    isCodeMissing.set(false);
    return part;
  } catch (error) {
    isCodeMissing.set(true);
    // Until then the next page would know of no call.
    await new Promise<void>((resolve) => whenTrue(isAnswered, resolve));
    throw error;
  }
}
