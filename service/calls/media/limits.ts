/*
 * What one page may ask of all others in its room, and of the service. Nobody who uses the app comes near
 * any of it.
 */

/** Sounds of a soundboard come one after the other; whatever somebody sends at one time counts. */
export const MOST_TRACKS = 16;
/** Longer than the name of any sound. */
export const LONGEST_TRACK_BYTES = 4096;
/** The icon of a program whose sound is streamed is the largest by far. */
export const MOST_ATTRIBUTE_BYTES = 128 * 1024;
export const MOST_ATTRIBUTES = 32;
export const LONGEST_MESSAGE_BYTES = 1024;
/** Each way to reach the page is tried with each of ours. */
export const MOST_CANDIDATES = 500;
/** A page that joins names all its tracks at once, and a section for messages. */
const MOST_NEW_SECTIONS = 2 * MOST_TRACKS;
/** Each sound of a soundboard leaves one behind. */
const MOST_SECTIONS = 1000;
/** A reaction is seen for this long, and no tile has room for more. */
const MESSAGES_MS = 4000;
const MOST_MESSAGES = 20;

/**
 * Whether the library may read what a page says of its connection: it holds up the service for as long as
 * that takes. `known`: the sections that the connection has already.
 */
export function isReadable(sdp: string, known: number): boolean {
  const count = (lines: RegExp) => sdp.match(lines)?.length ?? 0;
  const most = Math.min(known + MOST_NEW_SECTIONS, MOST_SECTIONS);
  return count(/^m=/gm) <= most && count(/^a=candidate:/gm) <= MOST_CANDIDATES;
}

/** Lets only so many messages of one person through as others can show at once. */
export class MessageLimit {
  #times: number[] = [];

  take(now: number): boolean {
    this.#times = this.#times.filter((time) => now - time < MESSAGES_MS);
    if (this.#times.length >= MOST_MESSAGES) return false;
    this.#times.push(now);
    return true;
  }
}
