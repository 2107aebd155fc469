import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { useState } from "react";
import type { UlmeraClient } from "@/client/current-client";
import { cn } from "@/ui/cn";
import { OverlayPanel, OverlayRoot } from "@/ui/overlays/OverlayPanel";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { OnboardingForm } from "./OnboardingForm";

type Props = {
  client: UlmeraClient;
  me: User;
  /** The user has no handle. */
  open: boolean;
};

/** Asks for a name and a handle; nothing but these closes it. */
export function OnboardingDialog({ client, me, open }: Props) {
  const [isDone, setDone] = useState(false);
  const form = useWindowSizeClass() === "compact" ? "page" : "dialog";
  return (
    <OverlayRoot open={open && !isDone}>
      <OverlayPanel
        form={form}
        aria-describedby={undefined}
        // The app begins here: nothing in it has had the focus yet.
        onCloseAutoFocus={(event) => event.preventDefault()}
        className={cn(
          "gap-0 overflow-y-auto overscroll-contain p-0 sm:max-w-115",
          form === "dialog" && "max-h-[calc(var(--app-h)-2rem)]",
        )}
      >
        <OnboardingForm client={client} me={me} onDone={() => setDone(true)} />
      </OverlayPanel>
    </OverlayRoot>
  );
}
