/*
 * Takes one call through joining, new rights, muting, a kick and leaving, against a FakeRpc whose
 * answers are swapped on the way. Between the steps it reads the call's list in callParticipants,
 * so each step builds on what the earlier ones left there.
 */
import { create } from "@bufbuild/protobuf";
import { CallGrant } from "@proto/ulmera/v1/domain/call_pb";
import { ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { CallService } from "@proto/ulmera/v1/rpc/call_pb";
import { expect, test } from "vitest";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { World } from "../world/world";
import { CallsZone } from "./calls-zone";
import { FakeRpc } from "./testing/fake-rpc";

test("people in a call change in their place, and go when they leave or are sent out", async () => {
  const [self, other, callId] = [randomUuid(), randomUuid(), randomUuid()];
  const world = new World();
  // The last leave takes out the person with this id; without it nobody would match.
  world.selfId.set(self);
  const rpc = new FakeRpc();
  const calls = new CallsZone(world, rpc.clients.call);
  const personOf = (userId: string) => ({
    callId: uuidFromString(callId),
    userId: uuidFromString(userId),
  });
  rpc.answer(CallService, {
    joinCall: { me: personOf(self), livekitToken: "token", livekitUrl: "wss://media" },
    // These two echo what was asked, so the new values reach the table only if the zone absorbs
    // the answers.
    updateSelf: ({ isMuted }) => ({ me: { ...personOf(self), isMuted } }),
    manageParticipant: ({ grants }) => ({ participant: { ...personOf(other), grants } }),
  });
  const people = () =>
    world.tables.callParticipants
      .get(callId)
      ?.map(({ userId, isMuted, grants }) => [uuidToString(userId), isMuted, grants]);

  const joined = await calls.join(callId);
  expect(joined).toMatchObject({ livekitToken: "token", livekitUrl: "wss://media" });
  await calls.manageParticipant(callId, other, { grants: [CallGrant.SPEAK] });
  await calls.updateSelf(callId, { isMuted: true });
  // The user was changed last and still stands first: a known person is replaced in place, not
  // moved to the end.
  expect(people()).toEqual([
    [self, true, []],
    [other, false, [CallGrant.SPEAK]],
  ]);

  // The fake sends a participant back for a kick too, and the zone must not store that one.
  await calls.manageParticipant(callId, other, { kick: true });
  expect(people()).toEqual([[self, true, []]]);
  rpc.answer(CallService, {
    leaveCall() {
      throw new Error("no line");
    },
  });
  // A refused request throws before the table is touched, so the user is still listed.
  await expect(calls.leave(callId)).rejects.toThrow("no line");
  expect(people()).toHaveLength(1);
  rpc.answer(CallService, { leaveCall: {} });
  // On another device the user may go on talking: the service knows.
  const chat = create(ChatSchema, { callId: uuidFromString(callId) });
  // The zone compares the callId of the stored chats and not their keys, so any key will do.
  world.tables.chats.setKey("chat", chat);
  await calls.leave(callId);
  expect(people()).toHaveLength(1);
  world.tables.chats.delKey("chat");
  await calls.leave(callId);
  expect(people()).toEqual([]);
});
