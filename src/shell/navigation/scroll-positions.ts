import type { ComposerTarget } from "@/derived/messages/composer-target";

/** Where a list of messages stood when it was left. */
export type SavedPosition = {
  /** From the end; infinite while newer messages were hidden or not loaded. */
  readonly dist: number;
  readonly anchorKey?: string;
  readonly anchorTop?: number;
};

/** So near the end a place isn't worth keeping. */
const forgottenPx = 96;

const positions = new Map<string, SavedPosition>();

/** Names a list for as long as the page lives. */
export const listKey = ({ timelineId, threadRootMsgId }: Omit<ComposerTarget, "chatId">): string =>
  `${timelineId}:${threadRootMsgId ?? ""}`;

export const savedScrollPosition = (key: string): SavedPosition | undefined => positions.get(key);

export function saveScrollPosition(key: string, position: SavedPosition): void {
  positions.set(key, position);
}

/** The list is to open there again. */
export const isWorthKeeping = (position: SavedPosition | undefined): position is SavedPosition =>
  position !== undefined && position.dist > forgottenPx;
