/*
 * Sets up the people of the seeded story: accounts first, then profiles and last-seen times. The
 * role table drives both functions. makeCast creates the accounts right away and returns an id and
 * a set of clients under each role's key, while introduceCast queues a step that walks the same
 * table again and finds each person by that key. The cast must therefore exist before the world
 * that is passed to introduceCast.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import type { RpcClients } from "@/wire/rpc-clients";
import type { Engine } from "../core/engine";
import { localClients } from "../core/local-clients";
import type { MethodTable } from "../core/methods";
import { createAccount } from "../identity/accounts";
import { hashPassword } from "../identity/passwords";
import { verify } from "../people/verify";
import { emailOf, PASSWORD } from "./leads";
import { refOf } from "./talk";
import type { World } from "./world";

type Role = { name?: string; handle?: string; bio?: string; seen?: number };

/** `seen`: minutes since the person was last there. */
const roles = {
  anna: { name: "Анна Лебедева", handle: "anna", bio: "Делаю прогулки для ушей", seen: 7 },
  oleg: { name: "Олег Савин", handle: "oleg", bio: "Код, карты и крепкий чай", seen: 12 },
  emily: {
    name: "Emily Rowe",
    handle: "emily_r",
    bio: "Editor. Slow mornings, long walks",
    seen: 48,
  },
  tom: { name: "Tom Hadley", handle: "tomh", seen: 190 },
  new: {},
  marina: { name: "Марина Котова", handle: "marina_k", bio: "Рисую обложки и вывески", seen: 5 },
  ilya: { name: "Илья Фомин", handle: "ilya_fomin", seen: 31 },
  vera: { name: "Вера Громова", handle: "vera_sound", bio: "Записываю города", seen: 74 },
  denis: { name: "Денис Орлов", handle: "denis_orlov", seen: 96 },
  pavel: { name: "Павел Рогов", handle: "pavel_rogov" },
  maks: { name: "Макс Выгодный", handle: "maks_sale", seen: 2900 },
  grace: { name: "Grace Miller", handle: "grace_m", bio: "Boots by the door", seen: 22 },
  leo: { name: "Leo Park", handle: "leopark", seen: 9 },
  nina: { name: "Nina Hart", handle: "ninahart", bio: "Soup enthusiast", seen: 140 },
  kate: {
    name: "Kate Winters",
    handle: "katewinters",
    bio: "Writes about cities on foot",
    seen: 55,
  },
} as const satisfies Record<string, Role>;

export type Person = { id: string; call: RpcClients };
/**
 * The keys come from the role table, so a role added there becomes a member here with no second
 * edit.
 */
export type Cast = Record<keyof typeof roles, Person>;

/** Makes the accounts. Each has an address named after the person, and all the same password. */
export async function makeCast(engine: Engine, methods: MethodTable): Promise<Cast> {
  // Hashed once, outside the loop, and the same hash is stored for each account.
  const password = await hashPassword(PASSWORD);
  // The annotation widens the literal types to Role, so that name and handle can be read even from
  // `new`, which has neither and gets an account with just an address and a password.
  const people = Object.entries<Role>(roles).map(([key, { name, handle }]) => {
    const fields = { email: emailOf(key), password, name, handle };
    const { id } = engine.transact((tx) => createAccount(tx, fields));
    const caller = { userId: id, sessionId: "", kind: "user" } as const;
    // These clients act as the new account, so later steps go through the same methods as a
    // signed-in user.
    return [key, { id, call: localClients(methods, caller) }] as const;
  });
  return Object.fromEntries(people) as Cast;
}

/** What people say about themselves, and when they were last there. */
export function introduceCast(engine: Engine, { story, cast, stock }: World): void {
  // Typed as partial because a role may have no picture; the profile update then gets undefined
  // for the avatar.
  const pictures: Partial<Record<string, MediaFile>> = stock.people;
  story.at(story.day(40, "09:00"), async () => {
    for (const [key, { bio, seen }] of Object.entries<Role>(roles)) {
      const { id, call } = cast[key as keyof Cast];
      const picture = pictures[key];
      await call.user.updateProfile({ bio, avatarFile: picture && refOf(picture) });
      // Tested against undefined, not for truth, so 0 would still count as "there just now". `new`
      // and `pavel` have no value and get no row.
      if (seen === undefined) continue;
      const sql = "INSERT INTO last_seen (user, atMs) VALUES (?, ?)";
      engine.database.run(sql, id, story.ago(seen));
    }
    engine.transact((tx) => verify(tx, cast.emily.id));
  });
}
