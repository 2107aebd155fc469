import type { DescMessage, MessageShape } from "@bufbuild/protobuf";
import { type Chat, ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { EntityBundle } from "@proto/ulmera/v1/events/events_pb";
import type { TableStore } from "@/lib/store/table-store";
import { uuidToString } from "@/schema/ids";
import { wasRemoved } from "../world/appliers/rows";
import { upsertIfChanged, type World } from "../world/world";

/** Stores the record of an answer and gives its id; null when the answer has none. */
export function absorbRecord<Schema extends DescMessage>(
  table: TableStore<MessageShape<Schema>>,
  schema: Schema,
  record: (MessageShape<Schema> & { id?: Uuid }) | undefined,
): string | null {
  const id = uuidToString(record?.id);
  if (record && !wasRemoved(table, id ?? "")) upsertIfChanged(table, schema, id, record);
  return id;
}

export const absorbChat = ({ tables }: World, chat: Chat | undefined): string | null =>
  absorbRecord(tables.chats, ChatSchema, chat);

/** The answer to a call, as soon as the world knows whom and what it names. */
export async function introduced<Answer extends { bundle?: EntityBundle }>(
  world: World,
  call: Promise<Answer>,
): Promise<Answer> {
  const answer = await call;
  world.introduce(answer.bundle);
  return answer;
}
