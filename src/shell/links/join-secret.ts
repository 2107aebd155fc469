import { ValueStore } from "@/lib/store/value-store";

/** The secret of an invite link whose chat the user is being shown, to join it or not. */
export const pendingJoinSecretStore = new ValueStore<string | null>(null);

export const openJoinSecret = (secret: string): void => pendingJoinSecretStore.set(secret);
export const clearJoinSecret = (): void => pendingJoinSecretStore.set(null);

export const isInviteSecret = (text: string): boolean => /^[\w-]+$/.test(text);
