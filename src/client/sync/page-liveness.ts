/** Calls back when the user returns to the page, or the network to the device. */
export function watchPage(onReturn: () => void): () => void {
  if (typeof document === "undefined") return () => {};
  const onVisibility = () => {
    if (!document.hidden) onReturn();
  };
  document.addEventListener("visibilitychange", onVisibility);
  window.addEventListener("online", onReturn);
  return () => {
    document.removeEventListener("visibilitychange", onVisibility);
    window.removeEventListener("online", onReturn);
  };
}
