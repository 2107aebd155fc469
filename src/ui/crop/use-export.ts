import { useEffect, useRef, useState } from "react";

/**
 * Hands what an editor has made to `onSave`. After a failure the editor stays open with all that
 * was set, for another try; a result that comes after the editor was left is dropped.
 */
export function useExport<Result>(onSave: (result: Result) => void, onFail?: () => void) {
  const [isBusy, setBusy] = useState(false);
  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  const save = async (render: () => Promise<Result>) => {
    setBusy(true);
    try {
      const result = await render();
      if (isOpen.current) onSave(result);
    } catch {
      onFail?.();
    } finally {
      setBusy(false);
    }
  };
  return { isBusy, save };
}
