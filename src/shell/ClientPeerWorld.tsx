/*
 * Supplies the peer components below it with the signed-in user's id, the stores of users and
 * presence, media addresses and a way to open profiles.
 */
import { type ReactNode, useMemo } from "react";
import { ulmera } from "@/client/current-client";
import { useMediaUrl } from "@/client/files/use-media-url";
import { openProfilePeek } from "@/derived/people/profile-peek";
import { useValue } from "@/lib/store/hooks";
import { PeerWorldProvider } from "@/ui/peer/peer-world";

/** Shows people and their pictures as the signed-in client knows them. */
export function ClientPeerWorld({ children }: { children: ReactNode }) {
  const { stores } = ulmera();
  const selfId = useValue(stores.selfId);
  // A new object on each draw would look like a changed value to what reads the provider.
  const world = useMemo(
    () => ({
      selfId,
      users: stores.users,
      presence: stores.presence,
      useMediaUrl,
      openProfile: openProfilePeek,
    }),
    [stores, selfId],
  );
  return <PeerWorldProvider value={world}>{children}</PeerWorldProvider>;
}
