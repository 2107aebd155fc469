import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { type Chat, ChatKind, type ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { type FileRef, FileRefSchema, MediaFileSchema } from "@proto/ulmera/v1/domain/media_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { randomUuid } from "@/wire/ids";
import { getIn, makeChat } from "../chats/membership";
import { idOf, idText } from "../core/ids";
import { userLog } from "../core/transaction";
import { startTestService, type TestService, type TestUser } from "../testing";

/** What tests of messages arrange and look at, beside the calls themselves. */
export class Scene {
  constructor(readonly service: TestService) {}

  /** A chat of these people. The first one owns it. */
  chat(members: readonly TestUser[], fields: MessageInitShape<typeof ChatSchema> = {}): Chat {
    return this.service.engine.transact((tx) => {
      const ownerUserId = idOf(members[0]?.id ?? "");
      const chat = makeChat(tx, { kind: ChatKind.GROUP, title: "Launch", ownerUserId, ...fields });
      for (const { id } of members) getIn(tx, chat, id);
      return chat;
    });
  }

  file(fields: MessageInitShape<typeof MediaFileSchema>): FileRef {
    return this.service.engine.transact((tx) => {
      const accessToken = new Uint8Array(32).fill(7);
      const file = create(MediaFileSchema, { ...fields, id: idOf(tx.newId()), accessToken });
      tx.tables.files.put(file);
      return create(FileRefSchema, { fileId: file.id, accessToken });
    });
  }

  /** Sends a text and answers its id. */
  async say(user: TestUser, timelineId: Uuid | undefined, text: string): Promise<bigint> {
    const answer = await this.service
      .as(user)
      .timeline.sendMessage({ ...to(timelineId), text: { text } });
    return answer.message?.msgId ?? 0n;
  }

  /** The kinds of the events since the given place, and the place after them. */
  timelineEvents(timelineId: Uuid | undefined, after = 0) {
    return this.#events(`timeline:${idText(timelineId)}`, after);
  }

  userEvents(user: TestUser, after = 0) {
    return this.#events(userLog(user.id), after);
  }

  #events(log: string, after: number) {
    return this.service.engine.log
      .read(log, after, 10_000)
      .flatMap(({ event }) => event.kind.value?.kind ?? []);
  }
}

/** A service with two people who can write to each other. */
export async function startScene() {
  const service = await startTestService();
  const anna = await service.createUser({ name: "Anna", handle: "anna" });
  const oleg = await service.createUser({ name: "Oleg", handle: "oleg" });
  return { service, scene: new Scene(service), anna, oleg };
}

/** Where a message goes and a new random id. */
export const to = (timelineId: Uuid | undefined) => ({
  target: { to: { case: "timelineId" as const, value: timelineId ?? {} } },
  randomId: idOf(randomUuid()),
});
