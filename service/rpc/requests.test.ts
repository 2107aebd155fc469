import {
  create,
  type DescMessage,
  fromBinary,
  type MessageInitShape,
  toBinary,
} from "@bufbuild/protobuf";
import { UuidSchema } from "@proto/ulmera/v1/domain/uuid_pb";
import { SyncRequest_SubscribeSchema, SyncRequestSchema } from "@proto/ulmera/v1/events/service_pb";
import {
  UpdateChatRequestSchema,
  UpdateChatUserSettingsRequestSchema,
  UpsertRoleRequestSchema,
} from "@proto/ulmera/v1/rpc/chat_pb";
import { GetAgendaRequestSchema } from "@proto/ulmera/v1/rpc/event_pb";
import {
  DeleteMessageRequestSchema,
  SendMessageRequestSchema,
} from "@proto/ulmera/v1/rpc/timeline_pb";
import {
  GetUsersRequestSchema,
  UpdateProfileRequestSchema,
  UpdateSettingsRequestSchema,
} from "@proto/ulmera/v1/rpc/user_pb";
import { expect, test } from "vitest";
import { randomUuid, timelineStream, toStreamKey, uuidFromString } from "@/wire/ids";
import { inParts } from "./long-subscription";
import { readRequest } from "./requests";

type Request = { schema: DescMessage; payload: Uint8Array };
const request = <Schema extends DescMessage>(
  schema: Schema,
  fields: MessageInitShape<Schema>,
): Request => ({ schema, payload: toBinary(schema, create(schema, fields)) });
const read = ({ schema, payload }: Request) => readRequest(schema, payload);

const id = () => uuidFromString(randomUuid());
const cutOff = { value: new Uint8Array(5).fill(1) };
const noSuchValue: number = 99;
const FOR_EVER = 2n ** 63n - 1n;
const text = (length: number, sign = "a") => ({ text: { text: sign.repeat(length) } });
const streams = (count: number) => ({
  streams: Array.from({ length: count }, () => ({
    stream: toStreamKey(timelineStream(randomUuid())),
    cursor: new Uint8Array(14),
  })),
});

test.each<[string, Request]>([
  ["a long text", request(SendMessageRequestSchema, text(32_768, "ж"))],
  ["accents as languages have them", request(SendMessageRequestSchema, text(50, "ệ́ ส์ नि "))],
  ["emojis", request(SendMessageRequestSchema, text(50, "👩‍👩‍👧❤️🏴󠁧󠁢󠁥󠁮󠁧󠁿"))],
  ["for ever", request(UpdateChatUserSettingsRequestSchema, { mutedUntilMs: FOR_EVER })],
  ["settings", request(UpdateSettingsRequestSchema, { app: new Uint8Array(200_000) })],
  [
    "numbers that lie together, and none",
    { schema: DeleteMessageRequestSchema, payload: Uint8Array.of(18, 2, 1, 2, 18, 0) },
  ],
])("room for %s", (_, sent) => {
  expect(() => read(sent)).not.toThrow();
});

test.each<[string, Request]>([
  ["text: more than 32768", request(SendMessageRequestSchema, text(32_769))],
  ["text: more than 16 marks", request(SendMessageRequestSchema, text(17, "\u0301"))],
  ["text: more than 16 marks", request(SendMessageRequestSchema, text(17, "\u0301\u200D"))],
  [
    "display_name: more than",
    request(UpdateProfileRequestSchema, { displayName: "\u200D".repeat(9000) }),
  ],
  [
    "user_ids: more than",
    request(GetUsersRequestSchema, { userIds: Array.from({ length: 1001 }, id) }),
  ],
  ["msg_ids: more than", request(DeleteMessageRequestSchema, { msgIds: Array(1001).fill(1n) })],
  ["from_ms: no such time", request(GetAgendaRequestSchema, { fromMs: 9n * 10n ** 15n })],
  ["app: more than", request(UpdateSettingsRequestSchema, { app: new Uint8Array(300_000) })],
  ["join_policy: no such value", request(UpdateChatRequestSchema, { joinPolicy: noSuchValue })],
  [
    "permissions: no such value",
    request(UpsertRoleRequestSchema, { permissions: [2, noSuchValue] }),
  ],
  ["an id has 16 bytes", request(UpsertRoleRequestSchema, { roleId: cutOff })],
  [
    "an id has 16 bytes",
    request(SendMessageRequestSchema, { target: { to: { case: "userId", value: cutOff } } }),
  ],
  ["an id has 16 bytes", request(UpdateChatRequestSchema, { chatId: create(UuidSchema) })],
  // What comes again is added to what came before, and would pass every limit.
  ["text: more than 1", { schema: SendMessageRequestSchema, payload: Uint8Array.of(26, 0, 26, 0) }],
  ["can't be read", { schema: SendMessageRequestSchema, payload: Uint8Array.of(26, 9, 10) }],
])("refused: %s", (reason, sent) => {
  expect(() => read(sent)).toThrow(reason);
});

test("only a subscription is long, and comes in parts with all of its streams", () => {
  const subscribe = (count: number) =>
    request(SyncRequestSchema, { kind: { case: "subscribe", value: streams(count) } }).payload;
  const streamsOf = (payload: Uint8Array) =>
    inParts(payload).flatMap((part) => {
      const { kind } = readRequest(SyncRequestSchema, part);
      return kind.case === "subscribe" ? kind.value.streams : [];
    });
  const long = subscribe(100_000);
  const whole = fromBinary(SyncRequestSchema, long).kind.value;
  expect(create(SyncRequest_SubscribeSchema, { streams: streamsOf(long) })).toEqual(whole);
  expect([0, 1, 1001].map((count) => streamsOf(subscribe(count)).length)).toEqual([0, 1, 1001]);
  expect(() => inParts(subscribe(100_001))).toThrow("streams: more than 100000");
  expect(() => inParts(subscribe(2000).subarray(0, -5))).not.toThrow();
  const wrong = long.slice();
  wrong.fill(255, -20);
  expect(() => streamsOf(wrong)).toThrow("can't be read");
  const keys = streams(30_000).streams.map(({ stream }) => stream);
  const unsubscribe = { case: "unsubscribe", value: { streams: keys } } as const;
  const other = request(SyncRequestSchema, { kind: unsubscribe });
  expect(() => streamsOf(other.payload)).toThrow("more than 20000");
});

test("what the schema doesn't know is left out", () => {
  const known = request(SendMessageRequestSchema, text(1));
  const more = [250, 62, 3, 1, 2, 3]; // the field 1007
  const inText = [26, 3 + more.length, 10, 1, 97, ...more];
  const sent = readRequest(SendMessageRequestSchema, Uint8Array.from([...inText, ...more]));
  expect(toBinary(SendMessageRequestSchema, sent)).toEqual(known.payload);
});
