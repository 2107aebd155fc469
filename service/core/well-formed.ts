import type { DescField, DescMessage, Message } from "@bufbuild/protobuf";
import { type Uuid, UuidSchema } from "@proto/ulmera/v1/domain/uuid_pb";
import { invalid } from "./refusals";

/**
 * Refuses what the wire lets through and the schema doesn't: ids of another length, which would pass
 * for "none" and so create or clear, and values that an enum hasn't got, which would be kept.
 */
export function requireWellFormed(schema: DescMessage, message: Message): void {
  if (schema === UuidSchema && (message as Uuid).value.length !== 16) {
    throw invalid("an id has 16 bytes");
  }
  const values = message as unknown as Readonly<Record<string, unknown>>;
  for (const member of schema.members) {
    const value = values[member.localName];
    if (member.kind !== "oneof") requireKnown(member, value);
    else {
      const chosen = value as { readonly case?: string; readonly value?: unknown };
      const field = schema.field[chosen.case ?? ""];
      if (field) requireKnown(field, chosen.value);
    }
  }
}

function requireKnown(field: DescField, value: unknown): void {
  if ((!field.enum && !field.message) || value === undefined) return;
  for (const one of Array.isArray(value) ? value : [value]) {
    if (field.message) requireWellFormed(field.message, one as Message);
    else if (!field.enum?.value[one as number]) throw invalid(`${field.name} has no such value`);
  }
}
