const ids = {
  file: 0x1a45dfa3,
  segment: 0x18538067,
  tracks: 0x1654ae6b,
  track: 0xae,
  trackNumber: 0xd7,
  trackType: 0x83,
  cluster: 0x1f43b675,
  block: 0xa3,
};
/** What these hold follows them; some don't know how long they are. */
const containers: readonly number[] = [ids.segment, ids.tracks, ids.track, ids.cluster];
const sound = 2;
const keyFrame = 0x80;

/**
 * Firefox doesn't say of the sound in its recordings that one can begin with it. Chromium finds no place
 * to go back to then: whoever hears such a message again hears nothing.
 */
export async function seekable(recording: Blob): Promise<Blob> {
  const bytes = new Uint8Array(await recording.arrayBuffer());
  const view = new DataView(bytes.buffer);
  if (bytes.length < 4 || view.getUint32(0) !== ids.file) return recording;
  const soundTracks = new Set<number>();
  let track = 0;
  let at = 0;
  /** The first bit that is set tells the length of a number, and is no part of it but in ids. */
  const readNumber = (isId: boolean): number => {
    const first = bytes[at] ?? 0;
    const length = Math.clz32(first) - 23;
    let value = isId ? first : first & (0xff >> length);
    for (const byte of bytes.subarray(at + 1, at + length)) value = value * 256 + byte;
    at += length;
    return value;
  };
  while (at < bytes.length) {
    const id = readNumber(true);
    const size = readNumber(false);
    if (containers.includes(id)) continue;
    const next = at + size;
    if (id === ids.trackNumber) track = bytes[at] ?? 0;
    if (id === ids.trackType && bytes[at] === sound) soundTracks.add(track);
    // After the track's number come two bytes of time, and the flags.
    if (id === ids.block && soundTracks.has(readNumber(false))) {
      bytes[at + 2] = (bytes[at + 2] ?? 0) | keyFrame;
    }
    at = next;
  }
  return new Blob([bytes], { type: recording.type });
}
