import { PersistedValue } from "@/lib/store/persisted-value";
import { ValueStore } from "@/lib/store/value-store";
import { requestJump } from "./jump-request";

/** What stands to the right of a chat. */
export type RightPanel = { readonly chatId: string } & (
  | { readonly kind: "thread"; readonly rootMsgId: bigint }
  | { readonly kind: "pinned"; readonly activeMsgId?: bigint }
  | { readonly kind: "info"; readonly tab?: string }
  | { readonly kind: "callChat" }
  | { readonly kind: "scheduled" }
);

export const rightPanel = new ValueStore<RightPanel | null>(null);

/** The user likes to see the info panel: it opens with the next chat too. */
export const rightInfoOpen = new PersistedValue<boolean>("ulmera:right-info-open", {
  parse: (text) => text === "true",
  format: String,
});

export const openThreadPanel = (chatId: string, rootMsgId: bigint): void =>
  rightPanel.set({ kind: "thread", chatId, rootMsgId });

export const openPinnedPanel = (chatId: string, activeMsgId?: bigint): void =>
  rightPanel.set({ kind: "pinned", chatId, activeMsgId });

/** Another pinned message in the panel that shows them. */
export function setPinnedActive(activeMsgId: bigint): void {
  const panel = rightPanel.get();
  if (panel?.kind === "pinned") rightPanel.set({ ...panel, activeMsgId });
}

/** Without a tab an open info panel stays at its own. */
export function openInfoPanel(chatId: string, tab?: string): void {
  const panel = rightPanel.get();
  const isShown = panel?.kind === "info" && panel.chatId === chatId;
  if (tab !== undefined || !isShown) rightPanel.set({ kind: "info", chatId, tab });
  rightInfoOpen.set(true);
}

export function setInfoTab(tab: string): void {
  const panel = rightPanel.get();
  if (panel?.kind === "info" && panel.tab !== tab) rightPanel.set({ ...panel, tab });
}

/** The chat of a call, at one of its messages if there is one to show. */
export function openCallChatPanel(chatId: string, timelineId: string, msgId: bigint | null): void {
  rightPanel.set({ kind: "callChat", chatId });
  if (msgId !== null) requestJump(msgId, timelineId);
}

export const openScheduledPanel = (chatId: string): void =>
  rightPanel.set({ kind: "scheduled", chatId });

/** Takes the panel away; the user would still like to see the next chat's info. */
export const clearRightPanel = (): void => rightPanel.set(null);

/** The user closes the panel. */
export function closeRightPanel(): void {
  if (rightPanel.get()?.kind === "info") rightInfoOpen.set(false);
  clearRightPanel();
}
