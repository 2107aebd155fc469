import { create, type DescMessage, type Message } from "@bufbuild/protobuf";
import { MediaFileSchema, SoundpackSchema, WebPageSchema } from "@proto/ulmera/v1/domain/media_pb";
import { UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { type EntityBundle, EntityBundleSchema } from "@proto/ulmera/v1/events/events_pb";
import { collectReferences, noReferences, type ReferenceKind } from "./references";
import type { Tables } from "./tables";

const schemas = {
  users: UserSchema,
  files: MediaFileSchema,
  webPages: WebPageSchema,
  soundpacks: SoundpackSchema,
} as const satisfies Record<ReferenceKind, DescMessage>;

/**
 * The records that an answer or event names, and what those name in turn: the picture of a person,
 * the photo of a web page. Chats are never among them: each would become a row of the reader's list.
 */
export function bundleFor(tables: Tables, schema: DescMessage, message: Message): EntityBundle {
  const bundle = create(EntityBundleSchema);
  const wanted = noReferences();
  const done = noReferences();
  collectReferences(schema, message, wanted);
  for (;;) {
    let grew = false;
    for (const kind of Object.keys(schemas) as ReferenceKind[]) {
      const ids = [...wanted[kind]].filter((id) => !done[kind].has(id));
      if (ids.length === 0) continue;
      for (const id of ids) done[kind].add(id);
      // One question for all of them: a whole user state names thousands.
      const known = "id IN (SELECT value FROM json_each(?))";
      for (const record of tables[kind].where(known, JSON.stringify(ids))) {
        grew = true;
        (bundle[kind] as Message[]).push(record);
        collectReferences(schemas[kind], record, wanted);
      }
    }
    if (!grew) return bundle;
  }
}
