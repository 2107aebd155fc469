/*
 * Runs four operations that bring the user into a chat and checks that the engine is asked to open
 * it while that operation is still the telemetry's current context. The fake sink gives each
 * started operation a trace parent of its own, and the fake engine turns the current one back into
 * a name.
 */
import { ChatService } from "@proto/ulmera/v1/rpc/chat_pb";
import { InviteService } from "@proto/ulmera/v1/rpc/invite_pb";
import { expect, test } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { OperationTelemetry, type TelemetrySink } from "@/telemetry/operations";
import { World } from "../world/world";
import { ChatsZone } from "./chats-zone";
import { InvitesZone } from "./invites-zone";
import { FakeRpc } from "./testing/fake-rpc";

test("following a chat is recorded as a part of what got the user into it", async () => {
  const names = new Map<string | undefined, string>();
  const sink: TelemetrySink = {
    start(name) {
      // The number of names so far keeps the ids apart: the first ends in 1, the second in 2.
      const traceparent = `00-${"a".repeat(32)}-${String(names.size + 1).padStart(16, "0")}-01`;
      names.set(traceparent, name);
      return { context: { traceparent }, end() {} };
    },
    event() {},
    state: () => () => {},
  };
  const telemetry = new OperationTelemetry(sink);
  const parents: (string | undefined)[] = [];
  const engine = {
    // The context is read at the moment of the call. Outside an operation the lookup would give
    // `undefined` and fail the comparison below.
    openChat: async () => void parents.push(names.get(telemetry.dispatchContext?.traceparent)),
  };
  const id = randomUuid();
  const chat = { id: uuidFromString(id) };
  const rpc = new FakeRpc();
  rpc.answer(ChatService, { createChat: { chat }, joinChat: { chat } });
  rpc.answer(InviteService, {
    acceptInvite: { chat },
    useChatLink: { outcome: { case: "joined", value: chat } },
  });
  const world = new World();
  const chats = new ChatsZone(world, rpc.clients.chat, engine as never, telemetry);
  const invites = new InvitesZone(world, rpc.clients.invite, engine, telemetry);

  await chats.create({ kind: "group", title: "Hikes" });
  await chats.join(id);
  await invites.accept(randomUuid());
  await invites.useChatLink("secret");
  expect(parents).toEqual(["chats.create", "chats.join", "invites.accept", "invites.useChatLink"]);
});
