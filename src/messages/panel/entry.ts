import type { Brings } from "@/shell/brings";
import { ensureParticipantsLoaded } from "@/shell/participants";
import { watchSidePanel } from "./side-panel";

export const brings: Brings = {
  work: [watchSidePanel],
  panelLoaders: {
    members: (client, chatId) => void ensureParticipantsLoaded(client, chatId),
  },
};
