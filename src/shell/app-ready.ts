import { ValueStore } from "@/lib/store/value-store";

/**
 * Whether the app can be drawn with chats in it, for somebody who has just signed in. Until then
 * they keep looking at what they signed in with. True where no app is prepared.
 */
export const isAppReady = new ValueStore(true);
