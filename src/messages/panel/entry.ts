/*
 * Brings the side panel's work and a loader that fetches the participants for "members".
 */
import { ensureParticipantsLoaded } from "@/derived/chats/participants";
import type { Brings } from "@/shell/brings";
import { watchSidePanel } from "./side-panel";

export const brings: Brings = {
  work: [watchSidePanel],
  panelLoaders: {
    members: (client, chatId) => void ensureParticipantsLoaded(client, chatId),
  },
};
