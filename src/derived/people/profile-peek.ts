/*
 * Holds one user id at a time, so opening another card replaces the last; null means none is open.
 */
import { ValueStore } from "@/lib/store/value-store";

/** Whose profile card is open. */
export const profilePeekUserId = new ValueStore<string | null>(null);
export const openProfilePeek = (userId: string): void => profilePeekUserId.set(userId);
export const closeProfilePeek = (): void => profilePeekUserId.set(null);
