import type { User, UserRelation } from "@proto/ulmera/v1/domain/user_pb";
import type { UlmeraClient } from "@/client/current-client";
import { ValueStore } from "@/lib/store/value-store";
import { isNamedBy } from "@/text/names";

export type PeopleHit = {
  readonly user: User;
  /** What the user may do with this person. Nobody asks that of contacts. */
  readonly relation?: UserRelation;
};

const typingPauseMs = 250;

/** Finds people while somebody types; only the answer to the last query counts. */
export function createPeopleSearch({ users }: Pick<UlmeraClient, "users">) {
  const $hits = new ValueStore<readonly PeopleHit[]>([]);
  let generation = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stop = () => {
    generation++;
    clearTimeout(timer);
  };
  const find = async (query: string) => {
    const asked = generation;
    try {
      const { hits } = await users.search(query);
      if (asked !== generation) return;
      $hits.set(hits.flatMap(({ user, relation }) => (user ? { user, relation } : [])));
    } catch {
      // What is left of those who were found before stays until the next letter.
    }
  };
  const setQuery = (text: string) => {
    stop();
    const query = text.trim();
    // Whoever presses Enter now means somebody with this name, not the one who was found before.
    $hits.set(query === "" ? [] : $hits.get().filter(({ user }) => isNamedBy(user, query)));
    if (query !== "") timer = setTimeout(() => void find(query), typingPauseMs);
  };
  return { $hits, setQuery, stop };
}
