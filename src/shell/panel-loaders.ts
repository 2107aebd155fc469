import type { UlmeraClient } from "@/client/current-client";

/** Loads what a tab of the info panel shows of a chat. */
export type PanelLoader = (client: UlmeraClient, chatId: string) => void;

/** By tab of the info panel. Tabs that have all they show in the client's tables need none. */
export const panelLoaders = new Map<string, PanelLoader>();
