import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { ReactNode } from "react";
import type { CapabilityVariant } from "@/derived/messages/capabilities";
import type { ComposerTarget } from "@/derived/messages/composer-target";
import { SlotPlace } from "./slot";

/** What a chat on screen has beside its messages and the composer. */
export type ChatColumnFeatures = {
  /** Its own head. Without it stands what `headerSlot` holds, and there is no bar for a selection. */
  readonly entityHeader: boolean;
  readonly search: boolean;
  readonly callControls: boolean;
  readonly pinnedBar: boolean;
  readonly entityMenu: boolean;
  readonly audioPlayer: boolean;
};

export const CHAT_COLUMN_FEATURES: ChatColumnFeatures = {
  entityHeader: true,
  search: true,
  callControls: true,
  pinnedBar: true,
  entityMenu: true,
  audioPlayer: true,
};

export type ChatColumnProps = {
  /** The timeline need not be the chat's own: a call has one too. */
  readonly target: ComposerTarget;
  readonly chat: Chat;
  /** All of them without it. */
  readonly features?: Partial<ChatColumnFeatures>;
  readonly headerSlot?: ReactNode;
  /** "minimal" is the chat beside a call. */
  readonly variant?: CapabilityVariant;
  /** The user doesn't belong to the chat. */
  readonly isPeek?: boolean;
};

/** An open chat, for screens that show one beside something else. */
export const chatColumnSlot = new SlotPlace<ChatColumnProps>();
