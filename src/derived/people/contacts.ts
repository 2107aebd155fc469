import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { derived } from "@/lib/store/derived";
import type { Readable } from "@/lib/store/value-store";
import { displayName } from "@/text/names";
import { perLanguage } from "@/text/per-language";
import { perClient } from "../per-client";

/** Compares names as the reader's language orders them. */
const nameOrder = perLanguage((language) => new Intl.Collator(language).compare);

/** The user's contacts by name, as far as their records are known. */
export const contactsByName = perClient(
  ({ contacts, users }): Readable<readonly User[]> =>
    derived(
      () => {
        const compare = nameOrder();
        return [...contacts.keys()]
          .flatMap((userId) => users.get(userId) ?? [])
          .map((user) => ({ user, name: displayName(user) }))
          .sort((a, b) => compare(a.name, b.name))
          .map(({ user }) => user);
      },
      (a, b) => a.length === b.length && a.every((user, index) => user === b[index]),
    ),
);
