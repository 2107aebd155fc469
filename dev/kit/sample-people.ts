/*
 * Builds made-up people and the world that peer components read them from. samplePerson writes
 * into two module-level tables, and sampleWorld hands out those same tables, so people added later
 * are found there too.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { PresenceMode, type User, UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { type Presence, PresenceSchema } from "@proto/ulmera/v1/events/ephemeral_pb";
import { TableStore } from "@/lib/store/table-store";
import { uuidFromString } from "@/schema/ids";
import type { PeerWorld } from "@/ui/peer/peer-world";

/**
 * Pads the number to twelve digits: 101 ends in 000000000101. Numbers of up to twelve digits keep
 * the UUID's length.
 */
export const idOf = (number: number) =>
  `00000000-0000-4000-8000-${String(number).padStart(12, "0")}`;

/** A small landscape, so that the page needs no files. */
const landscape = (sky: string, sun: string, hill: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="160" height="160"><rect width="160" height="160" fill="${sky}"/><circle cx="112" cy="44" r="18" fill="${sun}"/><path d="M0 100Q50 60 90 100T160 90V160H0Z" fill="${hill}"/></svg>`,
  )}`;

/**
 * Keyed by file id; a person gets one of these by passing 101, 102 or 103 as picture.
 */
const pictures: Record<string, string> = {
  [idOf(101)]: landscape("#f6d3a8", "#fff3dc", "#b4533c"),
  [idOf(102)]: landscape("#9fb8c6", "#dfe9ee", "#4a6674"),
  [idOf(103)]: landscape("#2c3f63", "#f3b778", "#131c33"),
};

const users = new TableStore<User>();
const presence = new TableStore<Presence>();

/** A person who is online unless `isOnline` says otherwise. */
export function samplePerson(
  number: number,
  fields: MessageInitShape<typeof UserSchema> & { picture?: number; isOnline?: boolean },
): User {
  // These two are no fields of the user message, so they are taken out before the rest is spread
  // over the defaults.
  const { picture, isOnline = true, ...rest } = fields;
  const id = idOf(number);
  const user = create(UserSchema, {
    id: uuidFromString(id),
    presenceMode: PresenceMode.AUTO,
    avatarFileId: picture ? uuidFromString(idOf(picture)) : undefined,
    ...rest,
  });
  users.setKey(id, user);
  presence.setKey(id, create(PresenceSchema, { userId: uuidFromString(id), isOnline }));
  return user;
}

export const sampleWorld: PeerWorld = {
  selfId: idOf(1),
  users,
  presence,
  // Undefined means still loading, and null means that there is no picture. An id without an entry
  // gives null.
  useMediaUrl: (fileId) => {
    if (fileId === idOf(199)) return undefined; // never ends loading
    return fileId === null ? null : (pictures[fileId] ?? null);
  },
  openProfile: () => {},
};
