import { useEffect, useState } from "react";
import { copyText } from "./copy-text";

const copiedMs = 1500;

/** For a button that copies: whether it has just done so, and what it does. */
export function useCopied() {
  const [isCopied, setCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setCopied(false), copiedMs);
    return () => clearTimeout(timer);
  }, [isCopied]);
  /** False when the clipboard is closed. */
  const copy = async (text: string): Promise<boolean> => {
    const hasWorked = await copyText(text);
    if (hasWorked) setCopied(true);
    return hasWorked;
  };
  return { isCopied, copy };
}
