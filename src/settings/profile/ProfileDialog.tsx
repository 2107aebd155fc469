import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useValue } from "@/lib/store/hooks";
import { ResponsiveDialog } from "@/ui/overlays/ResponsiveDialog";
import { OtherProfile } from "./OtherProfile";
import { OwnProfile } from "./OwnProfile";

type Props = {
  /** Null while the card is closed. */
  userId: string | null;
  open: boolean;
  onOpenChange: (open: boolean) => void;
};

/** Shows who somebody is; the user changes here who they are themselves. */
export function ProfileDialog({ userId, open, onOpenChange }: Props) {
  // Still seen while the card fades. Whoever is shown next, or again, begins at the first page.
  const [shown, setShown] = useState({ userId, opening: 0 });
  const [lastUserId, setLastUserId] = useState(userId);
  if (userId !== lastUserId) {
    setLastUserId(userId);
    if (userId !== null) setShown({ userId, opening: shown.opening + 1 });
  }
  const selfId = useValue(ulmera().stores.selfId);
  const Profile = shown.userId === selfId ? OwnProfile : OtherProfile;
  return (
    <ResponsiveDialog open={open} onOpenChange={onOpenChange} hasAddress>
      {shown.userId !== null && <Profile key={shown.opening} userId={shown.userId} isOpen={open} />}
    </ResponsiveDialog>
  );
}
