import type { MessageInitShape } from "@bufbuild/protobuf";
import type {
  StreamSubscription,
  StreamSubscriptionSchema,
} from "@proto/ulmera/v1/events/service_pb";
import {
  fromStreamKey,
  type StreamRef,
  streamKeyString,
  streamOfKey,
  toStreamKey,
  USER_STREAM,
} from "@/wire/ids";
import type { ChangedStreams, CursorMap } from "./cursor-stores";

/** Which streams are followed, and how far each one was read. */
export class StreamBook {
  /** What every new stream subscribes to, by the stream's key as all maps here. */
  readonly desired = new Map<string, StreamRef>();
  readonly #cursors = new Map<string, Uint8Array>();
  /** The streams whose places have changed since `takeChanges`; null for all. */
  #changed: Set<string> | null = new Set();
  /** The last event applied. Lives in memory, to tell events that come twice. */
  readonly lastSeq = new Map<string, bigint>();
  /** Followed streams whose place the service no longer knows, and whose state isn't here yet. */
  readonly lost = new Map<string, StreamRef>();

  /** Where the service can go on. */
  get cursors(): CursorMap {
    return this.#cursors;
  }

  /** The saved cursors are older than these. */
  get hasChanged(): boolean {
    return this.#changed === null || this.#changed.size > 0;
  }

  /** What has changed since this was asked last. */
  takeChanges(): ChangedStreams {
    const changed = this.#changed;
    this.#changed = new Set();
    return changed;
  }

  follows(ref: StreamRef): boolean {
    return this.desired.has(streamKeyString(ref));
  }

  /** The followed streams that can go on. */
  readable(): StreamRef[] {
    return [...this.desired].flatMap(([key, ref]) => (this.lost.has(key) ? [] : [ref]));
  }

  hasPlace(ref: StreamRef): boolean {
    return this.#cursors.has(streamKeyString(ref));
  }

  want(ref: StreamRef): void {
    this.desired.set(streamKeyString(ref), ref);
  }

  drop(ref: StreamRef): void {
    const key = streamKeyString(ref);
    this.desired.delete(key);
    this.lost.delete(key);
    this.forgetPlace(ref);
  }

  forgetPlace(ref: StreamRef): void {
    const key = streamKeyString(ref);
    this.lastSeq.delete(key);
    if (this.#cursors.delete(key)) this.#changed?.add(key);
  }

  /** The stream was read up to this place. */
  moveTo(key: string, cursor: Uint8Array): void {
    this.#cursors.set(key, cursor);
    this.#changed?.add(key);
  }

  /** Takes the place that belongs to a state answer. */
  adopt(ref: StreamRef, place: Pick<StreamSubscription, "cursor"> | undefined): void {
    if (place && place.cursor.length > 0) this.moveTo(streamKeyString(ref), place.cursor);
  }

  /** Follows what a fresh user state names, from the places that belong to it. */
  beginAnew(places: readonly StreamSubscription[]): void {
    this.clear();
    this.#follow(places, () => true);
  }

  /**
   * Follows what a user state names, each stream from where it was read to if that is known. Answers
   * the others, which begin with this state.
   */
  goOn(places: readonly StreamSubscription[]): StreamRef[] {
    const begun = places
      .flatMap(({ stream }) => fromStreamKey(stream) ?? [])
      .filter((ref) => !this.hasPlace(ref));
    this.#follow(places, (ref) => !this.hasPlace(ref));
    for (const key of [...this.#cursors.keys()]) {
      if (this.desired.has(key)) continue;
      this.#cursors.delete(key);
      this.#changed?.add(key);
    }
    return begun;
  }

  /** Follows what has a place, and nothing else: what was followed before may be over. */
  followKnown(): void {
    this.desired.clear();
    this.lost.clear();
    for (const key of this.#cursors.keys()) this.want(streamOfKey(key));
  }

  load(cursors: CursorMap): void {
    this.#cursors.clear();
    // Another tab may have gone on from an earlier place, and this one with its world.
    this.lastSeq.clear();
    this.#changed = null;
    for (const [key, cursor] of cursors) this.#cursors.set(key, cursor);
  }

  subscriptionOf(ref: StreamRef): MessageInitShape<typeof StreamSubscriptionSchema> {
    return { stream: toStreamKey(ref), cursor: this.cursors.get(streamKeyString(ref)) };
  }

  clear(): void {
    this.desired.clear();
    this.#cursors.clear();
    this.#changed = null;
    this.lastSeq.clear();
    this.lost.clear();
  }

  #follow(places: readonly StreamSubscription[], takesPlace: (ref: StreamRef) => boolean): void {
    this.want(USER_STREAM);
    for (const place of places) {
      const ref = fromStreamKey(place.stream);
      if (!ref) continue;
      this.want(ref);
      if (takesPlace(ref)) this.adopt(ref, place);
    }
  }
}
