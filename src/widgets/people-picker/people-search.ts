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
  /** Until the last query is answered nobody can say that there is no one. */
  const $isSearching = new ValueStore(false);
  let generation = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stop = () => {
    generation++;
    clearTimeout(timer);
  };
  const find = async (query: string) => {
    const asked = generation;
    // After a failure what is left of those who were found before stays until the next letter.
    const answer = await users.search(query).catch(() => null);
    if (asked !== generation) return;
    if (answer) {
      $hits.set(answer.hits.flatMap(({ user, relation }) => (user ? { user, relation } : [])));
    }
    $isSearching.set(false);
  };
  const setQuery = (text: string) => {
    stop();
    const query = text.trim();
    // Whoever presses Enter now means somebody with this name, not the one who was found before.
    $hits.set(query === "" ? [] : $hits.get().filter(({ user }) => isNamedBy(user, query)));
    $isSearching.set(query !== "");
    if (query !== "") timer = setTimeout(() => void find(query), typingPauseMs);
  };
  return { $hits, $isSearching, setQuery, stop };
}
