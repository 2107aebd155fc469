import { Suspense } from "react";
import { useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { lazyDialog } from "@/shell/lazy-part";
import {
  closePeerSettings,
  openPeerSettings,
  peerSettingsChatIdAtom,
} from "@/shell/navigation/navigation-state";
import { administerChat } from "@/shell/requests/chats";
import { useStillShown } from "@/ui/overlays/use-still-shown";
import { followCommunities } from "./follow-communities";
import { AddMembersHost, takeAddMembers } from "./members/AddMembersHost";

const PeerSettingsDialog = lazyDialog(
  async () => (await import("./PeerSettingsDialog")).PeerSettingsDialog,
);

/** What can be set about a chat, whoever asks for it. */
function AdministrationMount() {
  const chatId = useValue(peerSettingsChatIdAtom);
  const shownId = useStillShown(chatId);
  return (
    <Suspense>
      <PeerSettingsDialog
        chatId={shownId}
        open={chatId !== null}
        onOpenChange={(open) => open || closePeerSettings()}
      />
    </Suspense>
  );
}

export const brings: Brings = {
  mounts: [AdministrationMount, AddMembersHost],
  work: [followCommunities],
  offers: [() => administerChat.take(({ chatId }) => openPeerSettings(chatId)), takeAddMembers],
};
