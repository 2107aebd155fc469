/** Call header by which the client takes packed answers, and leading header of an answer that is. */
export const PACKING_HEADER = "ws-packing";
export const PACKING = "deflate-raw";

/** Older browsers take everything as it is. */
export const canUnpack: boolean = (() => {
  try {
    return new DecompressionStream(PACKING) !== undefined;
  } catch {
    return false;
  }
})();

export async function unpacked(bytes: Uint8Array): Promise<Uint8Array> {
  const stream = new Blob([new Uint8Array(bytes)])
    .stream()
    .pipeThrough(new DecompressionStream(PACKING));
  return new Uint8Array(await new Response(stream).arrayBuffer());
}
