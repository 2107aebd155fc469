import { create } from "@bufbuild/protobuf";
import { ChatKind, ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { MessageSchema, ReadStateSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import type { ClientStores, UlmeraClient } from "@/client/current-client";
import { World } from "@/client/world/world";
import { chatListRows } from "@/derived/chats/chat-list";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { clearUpLightly, measure } from "./measure";

/*
 * What the list of chats costs: the rows with their order, worked out from the client's records.
 */

const CHATS = 2000;

const self = randomUuid();
const chats = Array.from({ length: CHATS }, (_, index) => ({
  index,
  id: randomUuid(),
  timelineId: randomUuid(),
  peerId: randomUuid(),
}));
type BenchChat = (typeof chats)[number];

const messageIn = ({ index, peerId }: BenchChat, msgId: number) =>
  create(MessageSchema, {
    msgId: BigInt(msgId),
    senderUserId: uuidFromString(peerId),
    text: { text: `What happened in the ${msgId}th message of this chat, in some ten words` },
    createdAtMs: 1_790_000_000_000n + BigInt(((index * 7919) % CHATS) + msgId * CHATS),
  });

/** Groups and direct chats in turn; somebody wrote in each. */
function makeClient() {
  const { tables, selfId } = new World();
  selfId.set(self);
  for (const chat of chats) {
    const isDirect = chat.index % 2 === 0;
    tables.chats.setKey(
      chat.id,
      create(ChatSchema, {
        id: uuidFromString(chat.id),
        timelineId: uuidFromString(chat.timelineId),
        callId: uuidFromString(randomUuid()),
        ...(isDirect
          ? {
              kind: ChatKind.DIRECT,
              dmUserAId: uuidFromString(self),
              dmUserBId: uuidFromString(chat.peerId),
            }
          : { kind: ChatKind.GROUP, title: `Group ${chat.index}` }),
      }),
    );
    const person = { id: uuidFromString(chat.peerId), displayName: `Person ${chat.index}` };
    tables.users.setKey(chat.peerId, create(UserSchema, person));
    tables.lastMessages.setKey(chat.timelineId, messageIn(chat, 1));
    const unreadCount = chat.index % 3;
    tables.readStates.setKey(chat.timelineId, create(ReadStateSchema, { unreadCount }));
  }
  const stores = { ...tables, selfId } as unknown as ClientStores;
  return { stores } as UlmeraClient;
}

await measure("2,000 chat rows with their order, from nothing", "ms", () => {
  const client = makeClient();
  clearUpLightly();
  const start = performance.now();
  const rows = chatListRows(client);
  rows.listen(() => {});
  if (rows.get().length !== CHATS) throw new Error("rows are missing");
  return performance.now() - start;
});

const client = makeClient();
const rows = chatListRows(client);
rows.listen(() => {});
let msgId = 1;
await measure("one changed chat among them", "ms", () => {
  msgId++;
  const chat = chats[(msgId * 31) % CHATS] as BenchChat;
  const message = messageIn(chat, msgId);
  const start = performance.now();
  client.stores.lastMessages.setKey(chat.timelineId, message);
  if (rows.get()[0]?.chatId !== chat.id) throw new Error("the chat isn't on top");
  return performance.now() - start;
});
process.exit(0);
