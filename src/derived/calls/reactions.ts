import { TableStore } from "@/lib/store/table-store";

export type ParticipantReaction = {
  readonly id: string;
  readonly identity: string;
  readonly emoji: string;
  readonly ts: number;
};

/** How long a reaction stays on a tile. */
export const REACTION_SHOW_MS = 4000;

/** The reactions that each participant's tile shows, oldest first. */
export const reactionsStore = new TableStore<readonly ParticipantReaction[]>();

let count = 0;

export function showReaction(identity: string, emoji: string): void {
  const ts = Date.now();
  const reaction = { id: `${ts}-${count++}`, identity, emoji, ts };
  reactionsStore.setKey(identity, [...(reactionsStore.get(identity) ?? []), reaction]);
  setTimeout(() => {
    const left = reactionsStore.get(identity)?.filter((shown) => shown !== reaction);
    if (left?.length) reactionsStore.setKey(identity, left);
    else reactionsStore.delKey(identity);
  }, REACTION_SHOW_MS);
}

export const clearReactions = (identity: string): void => reactionsStore.delKey(identity);

let sender: ((emoji: string) => void) | null = null;

/** The room tells how to send one; null when it closes. */
export function registerReactionSender(send: ((emoji: string) => void) | null): void {
  sender = send;
}

/** Does nothing while no room is connected. */
export const sendReaction = (emoji: string): void => sender?.(emoji);
