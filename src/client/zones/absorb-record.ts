import type { DescMessage, MessageShape } from "@bufbuild/protobuf";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { TableStore } from "@/lib/store/table-store";
import { uuidToString } from "@/schema/ids";
import { upsertIfChanged } from "../world/world";

/** Stores the record of an answer and gives its id; null when the answer has none. */
export function absorbRecord<Schema extends DescMessage>(
  table: TableStore<MessageShape<Schema>>,
  schema: Schema,
  record: (MessageShape<Schema> & { id?: Uuid }) | undefined,
): string | null {
  const id = uuidToString(record?.id);
  if (record) upsertIfChanged(table, schema, id, record);
  return id;
}
