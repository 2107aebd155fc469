import { Suspense, useLayoutEffect, useRef } from "react";
import type { ClientWork } from "@/client/work/client-work";
import { useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { isCreatePeerOpenAtom } from "@/shell/navigation/navigation-state";
import { createPeerSlot } from "@/shell/slots/chat-list";
import { useOpenedOnce } from "@/ui/overlays/use-opened-once";

const load = () => import("./CreatePeerFlow");
const CreatePeerLayer = lazyPart(async () => (await load()).CreatePeerLayer);

function CreatePeerMount() {
  const isOpen = useValue(isCreatePeerOpenAtom);
  const wasOpened = useOpenedOnce(isOpen);
  const opener = useRef<Element>(null);
  useLayoutEffect(() => {
    // Soon the flow covers it.
    if (isOpen) opener.current = document.activeElement;
  }, [isOpen]);
  return <Suspense>{wasOpened && <CreatePeerLayer opener={opener} />}</Suspense>;
}

/** Loads it while the user looks at the list: the first screen must not slide in late. */
const prepareCreating: ClientWork = () => {
  const timer = setTimeout(() => {
    // Whoever opens it then hears of a failure.
    load().catch(() => {});
  }, 2000);
  return () => clearTimeout(timer);
};

export const brings: Brings = {
  work: [prepareCreating],
  offers: [() => createPeerSlot.fill(CreatePeerMount)],
};
