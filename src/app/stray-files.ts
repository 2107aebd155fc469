/**
 * A file that is dropped where nobody takes it would open in place of the app, and end a call. Whoever
 * takes files has dealt with the event before.
 */
export function refuseStrayFiles(): void {
  window.addEventListener("dragover", (event) => {
    const { defaultPrevented, dataTransfer } = event;
    if (defaultPrevented || !dataTransfer?.types.includes("Files")) return;
    event.preventDefault();
    dataTransfer.dropEffect = "none";
  });
}
