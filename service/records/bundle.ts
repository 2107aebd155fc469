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
      for (const id of wanted[kind]) {
        if (done[kind].has(id)) continue;
        done[kind].add(id);
        const record = tables[kind].get(id);
        if (!record) continue;
        grew = true;
        (bundle[kind] as Message[]).push(record);
        collectReferences(schemas[kind], record, wanted);
      }
    }
    if (!grew) return bundle;
  }
}
