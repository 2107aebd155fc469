/** Whether the page may keep anything: some browsers forbid even the question. */
export function hasDatabases(): boolean {
  try {
    return typeof indexedDB !== "undefined" && indexedDB !== null;
  } catch {
    return false;
  }
}
