/** Copies a text and says whether the clipboard took it: nobody reads "Copied" before that. */
export async function copyText(text: string): Promise<boolean> {
  try {
    // Pages without a secure address have no clipboard at all: that throws here, too.
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return false;
  }
}
