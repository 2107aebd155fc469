import { useEffect, useRef, useState } from "react";

/**
 * Hands the finished file of an editor to `onSave`. After a failure the editor stays open with all
 * that was set, for another try; a file that comes after the editor was left is dropped.
 */
export function useExport(onSave: (file: File) => void) {
  const [isBusy, setBusy] = useState(false);
  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  const save = async (render: () => Promise<File>) => {
    setBusy(true);
    try {
      const file = await render();
      if (isOpen.current) onSave(file);
    } catch {
      // Nothing to tell: the picture still stands there, and "Done" can be pressed again.
    } finally {
      setBusy(false);
    }
  };
  return { isBusy, save };
}
