/*
 * Walks a message by its schema and gathers the ids it names, by kind, into sets that the caller
 * owns. The readers for a schema are built when it is first met and kept in a map for later calls,
 * so fields that can't name anything are passed over from then on. Nested messages go back through
 * `collectReferences`, so the depth follows the data.
 */
import type { DescField, DescMessage, Message } from "@bufbuild/protobuf";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { UuidSchema } from "@proto/ulmera/v1/domain/uuid_pb";
import { idText } from "../core/ids";

export type ReferenceKind = "users" | "files" | "webPages" | "soundpacks";
export type References = Record<ReferenceKind, Set<string>>;

export const noReferences = (): References => ({
  users: new Set(),
  files: new Set(),
  webPages: new Set(),
  soundpacks: new Set(),
});

/** What a field of ids names, by the schema's rule that names end in what they refer to. */
const kindsByName: readonly [RegExp, ReferenceKind][] = [
  [/(^|_)(user|bot)(_[ab])?_ids?$/, "users"],
  [/(^|_)file_ids?$/, "files"],
  [/(^|_)web_page_ids?$/, "webPages"],
  [/(^|_)soundpack_ids?$/, "soundpacks"],
];

type Reader = (message: Record<string, unknown>, into: References) => void;
const readers = new Map<DescMessage, Reader[]>();

/** Notes every person, file, web page and sound pack that a record names, however deep. */
export function collectReferences(schema: DescMessage, message: Message, into: References): void {
  for (const read of readersOf(schema)) read(message as unknown as Record<string, unknown>, into);
}

function readersOf(schema: DescMessage): Reader[] {
  let found = readers.get(schema);
  if (!found) {
    found = [];
    readers.set(schema, found); // before its fields: messages may contain themselves
    found.push(...schema.fields.flatMap((field) => readerOf(field) ?? []));
  }
  return found;
}

function readerOf(field: DescField): Reader | undefined {
  // Texts, numbers and enums name no record here; `readersOf` drops the undefined.
  if (!field.message) return undefined;
  const { message: schema, localName, oneof } = field;
  const kind = kindsByName.find(([form]) => form.test(field.name))?.[1];
  // A plain `id` or a `chat_id` matches no pattern and so gets no reader.
  if (schema === UuidSchema && !kind) return undefined;
  const take = (value: unknown, into: References) => {
    if (schema !== UuidSchema) collectReferences(schema, value as Message, into);
    else if (kind) {
      const id = idText(value as Uuid);
      if (id) into[kind].add(id);
    }
  };
  return (message, into) => {
    let value = message[localName];
    if (oneof) {
      // Members of a oneof aren't properties of the message itself: the group holds one `case` and
      // its `value`, so a field counts only while it is the chosen one.
      const chosen = message[oneof.localName] as { case?: string; value?: unknown };
      value = chosen.case === localName ? chosen.value : undefined;
    }
    if (field.fieldKind === "list") for (const item of value as unknown[]) take(item, into);
    else if (value !== undefined) take(value, into);
  };
}
