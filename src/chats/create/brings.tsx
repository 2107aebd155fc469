/*
 * Fills the slot for creating chats and has the flow's code loaded ahead of its first use.
 */
import { useLayoutEffect, useRef } from "react";
import { useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { lazyPart, PartPlace } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import { isCreatePeerOpenAtom } from "@/shell/navigation/navigation-state";
import { createPeerSlot } from "@/shell/slots/chat-list";
import { useOpenedOnce } from "@/ui/overlays/use-opened-once";

const CreatePeerLayer = lazyPart(async () => (await import("./CreatePeerFlow")).CreatePeerLayer);

function CreatePeerMount() {
  const isOpen = useValue(isCreatePeerOpenAtom);
  const wasOpened = useOpenedOnce(isOpen);
  const opener = useRef<Element>(null);
  // A layout effect runs before the flow's own effect moves the focus. Closing leaves the ref
  // alone, as the focus is given back afterwards.
  useLayoutEffect(() => {
    // Soon the flow covers it.
    if (isOpen) opener.current = document.activeElement;
  }, [isOpen]);
  // Asking for isOpen instead would unmount the layer on closing, before it could slide out.
  if (!wasOpened) return null;
  return (
    <PartPlace>
      <CreatePeerLayer opener={opener} />
    </PartPlace>
  );
}

export const brings: Brings = {
  // The first screen must not slide in late.
  work: [loadAhead(CreatePeerLayer)],
  offers: [() => createPeerSlot.fill(CreatePeerMount)],
};
