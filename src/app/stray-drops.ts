const fields = "input, textarea, [contenteditable]";

/**
 * A file or a link that is dropped where nobody takes it would open in place of the app, and end a call.
 * Whoever takes files has dealt with the event before; text and links go into fields by themselves.
 */
export function refuseStrayDrops(): void {
  window.addEventListener("dragover", (event) => {
    const { defaultPrevented, dataTransfer, target } = event;
    if (defaultPrevented || !dataTransfer) return;
    const place = target instanceof Text ? target.parentElement : (target as Element | null);
    if (!dataTransfer.types.includes("Files") && place?.closest?.(fields)) return;
    event.preventDefault();
    dataTransfer.dropEffect = "none";
  });
}
