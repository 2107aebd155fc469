import { useEffect, useEffectEvent, useState } from "react";
import { historyLayers, type LayerKind } from "./history-layers";

// History outlives a reload: ids of an earlier page must not look like ours.
const pageId = Date.now().toString(36);
let lastId = 0;

/** While open, Back calls `onClose` instead of leaving the location. */
export function useHistoryLayer(isOpen: boolean, onClose: () => void, kind?: LayerKind): void {
  const [id] = useState(() => `${pageId}.${++lastId}`);
  const [refusals, setRefusals] = useState(0);
  const close = useEffectEvent(() => {
    onClose();
    // Whoever stays open after that is a layer again, else the next Back would leave the screen.
    setRefusals((count) => count + 1);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a refused Back registers anew
  useEffect(() => {
    if (!isOpen) return;
    historyLayers.open(id, () => close(), kind);
    return () => historyLayers.release(id);
  }, [isOpen, id, kind, refusals]);
}
