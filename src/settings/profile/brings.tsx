/*
 * Mounts the single profile card in the shell. The shared profilePeekUserId says whom it shows,
 * null meaning closed, and closing goes through closeProfilePeek. The dialog is loaded lazily,
 * with nothing shown in its place meanwhile.
 */
import { Suspense } from "react";
import { closeProfilePeek, profilePeekUserId } from "@/derived/people/profile-peek";
import { useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { lazyDialog } from "@/shell/lazy-part";

const ProfileDialog = lazyDialog(async () => (await import("./ProfileDialog")).ProfileDialog);

/** The one profile card, of whomever somebody wants to see. */
function ProfileMount() {
  const userId = useValue(profilePeekUserId);
  return (
    <Suspense>
      <ProfileDialog userId={userId} open={userId !== null} onOpenChange={closeProfilePeek} />
    </Suspense>
  );
}

export const brings: Brings = { mounts: [ProfileMount] };
