import type { SharedItem } from "./shared-items";

export type SharedRowProps = {
  readonly item: SharedItem;
  /** Who sent it and when. */
  readonly origin: string;
  readonly onJump: () => void;
};
