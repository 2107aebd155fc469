import { create } from "@bufbuild/protobuf";
import { CallParticipantSchema } from "@proto/ulmera/v1/domain/call_pb";
import { ChatKind, ChatParticipantSchema, ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { EphemeralEventSchema, TypingKind } from "@proto/ulmera/v1/events/ephemeral_pb";
import { beforeEach, expect, test, vi } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { chatStream, type StreamRef, timelineStream, toStreamKey } from "@/wire/ids";
import { emptyWindow } from "../world/timeline-window";
import { mergeIntoWindow } from "../world/window-merge";
import { World } from "../world/world";
import { applyEphemeral, keepTypingPruned } from "./ephemeral";
import { computePresenceFocus, focusKey } from "./presence-focus";

const [self, partner, inCall, writer, newestWriter, member, watched, chatId, direct, timelineId] =
  Array.from({ length: 10 }, randomUuid) as [
    string,
    string,
    string,
    string,
    string,
    string,
    string,
    string,
    string,
    string,
  ];

let world: World;
beforeEach(() => {
  world = new World();
  world.selfId.set(self);
});
const by = (userId: string) => ({ userId: uuidFromString(userId) });

test("the focus begins with those whom a screen asks for and ends with the members", () => {
  const { tables } = world;
  const timeline = uuidFromString(timelineId);
  tables.chats.setKey(chatId, create(ChatSchema, { kind: ChatKind.GROUP, timelineId: timeline }));
  const people = { dmUserAId: uuidFromString(self), dmUserBId: uuidFromString(partner) };
  tables.chats.setKey(direct, create(ChatSchema, { kind: ChatKind.DIRECT, ...people }));
  tables.callParticipants.setKey("any", [create(CallParticipantSchema, by(inCall))]);
  const messages = [writer, newestWriter].map((userId, index) =>
    create(MessageSchema, { msgId: BigInt(index + 1), senderUserId: uuidFromString(userId) }),
  );
  tables.windows.setKey(timelineId, mergeIntoWindow(emptyWindow(), messages, 2n));
  const crowd = [member, writer, ...Array.from({ length: 250 }, randomUuid)];
  tables.participants.setKey(
    chatId,
    crowd.map((userId) => create(ChatParticipantSchema, by(userId))),
  );

  const focus = computePresenceFocus(
    self,
    [[self, watched], [watched]],
    [chatId, "left", direct],
    tables,
  );
  expect(focus.slice(0, 6)).toEqual([watched, partner, inCall, newestWriter, writer, member]);
  expect(focus).toHaveLength(200);
  expect(focus).not.toContain(self);
  expect(focusKey(focus)).toBe(focusKey(focus.toReversed()));
});

test("somebody types until six seconds after the last sign of it, and nothing runs after that", () => {
  vi.useFakeTimers({ now: 0 });
  const stop = keepTypingPruned(world);
  const typing = (userId: string, stream: StreamRef) =>
    create(EphemeralEventSchema, {
      stream: toStreamKey(stream),
      kind: { case: "typing", value: { ...by(userId), kind: TypingKind.TEXT } },
    });
  const here = timelineStream(timelineId);
  applyEphemeral(world, typing(self, here), {}, 0);
  applyEphemeral(world, typing(member, chatStream(chatId)), {}, 0);
  expect(world.tables.typing.size).toBe(0);
  expect(vi.getTimerCount()).toBe(0);

  applyEphemeral(world, typing(writer, here), {}, 0);
  applyEphemeral(world, typing(member, here), {}, 1000);
  applyEphemeral(world, typing(writer, here), {}, 4000);
  const typists = () => world.tables.typing.get(timelineId)?.map(({ userId }) => userId);
  vi.advanceTimersByTime(6999);
  expect(typists()).toEqual([member, writer]);
  vi.advanceTimersByTime(1);
  expect(typists()).toEqual([writer]);
  vi.advanceTimersByTime(3000);
  expect(world.tables.typing.size).toBe(0);
  expect(vi.getTimerCount()).toBe(0);
  stop();
  vi.useRealTimers();
});
