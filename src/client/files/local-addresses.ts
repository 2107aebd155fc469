/*
 * The one owner of the addresses under which this page shows files that the user has chosen or sends.
 * The browser keeps a file's bytes for as long as it has an address. So who no longer needs one says
 * so, and it ends as soon as nobody shows it.
 */

type Address = {
  readonly file: Blob;
  /** How many show it. */
  holders: number;
  /** Set when only those who show it still need it. */
  onEnd?: () => void;
};

const urls = new WeakMap<Blob, string>();
const addresses = new Map<string, Address>();

/** The address of a file: the same one until it ends. */
export function localAddress(file: Blob): string {
  const url = urls.get(file) ?? URL.createObjectURL(file);
  urls.set(file, url);
  if (!addresses.has(url)) addresses.set(url, { file, holders: 0 });
  return url;
}

/** False for the address of another tab, which ends with that tab. */
export const isLocalAddress = (url: string): boolean => addresses.has(url);

/** For as long as somebody shows it. Gives the way to let go. */
export function holdLocalAddress(url: string): () => void {
  const address = addresses.get(url);
  if (!address) return () => {};
  address.holders++;
  return () => {
    address.holders--;
    // Not in this turn, in which somebody else may begin to show it.
    setTimeout(() => endUnlessHeld(url));
  };
}

/** Nobody needs the address any more but those who show it. `onEnd` is called when they don't either. */
export function endLocalAddress(url: string, onEnd = () => {}): void {
  const address = addresses.get(url);
  if (!address) return;
  address.onEnd = onEnd;
  endUnlessHeld(url);
}

function endUnlessHeld(url: string): void {
  const address = addresses.get(url);
  if (!address?.onEnd || address.holders > 0) return;
  addresses.delete(url);
  urls.delete(address.file);
  address.onEnd();
  URL.revokeObjectURL(url);
}
