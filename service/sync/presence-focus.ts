import { equals } from "@bufbuild/protobuf";
import { type Presence, PresenceSchema } from "@proto/ulmera/v1/events/ephemeral_pb";
import { idText } from "../core/ids";

/**
 * The people whose presence one client watches. It hears only what changes for it: nobody
 * can tell when people come and go who have shut them out.
 */
export class PresenceFocus {
  /** What the client knows of each; null for nothing yet. */
  #known = new Map<string, Presence | null>();
  readonly #changed = new Set<string>();

  replace(userIds: readonly string[]): void {
    this.#known = new Map(userIds.map((id) => [id, null]));
    this.#changed.clear();
    for (const id of userIds) this.#changed.add(id);
  }

  changed(userId: string): void {
    if (this.#known.has(userId)) this.#changed.add(userId);
  }

  get hasChanges(): boolean {
    return this.#changed.size > 0;
  }

  /** What to tell by now. `look` answers how these people look to the client. */
  takeNews(look: (userIds: readonly string[]) => Presence[]): Presence[] {
    const seen = look([...this.#changed]);
    this.#changed.clear();
    return seen.filter((presence) => {
      const userId = idText(presence.userId);
      const known = this.#known.get(userId);
      this.#known.set(userId, presence);
      return !known || !equals(PresenceSchema, known, presence);
    });
  }
}
