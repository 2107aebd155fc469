/*
 * Checks when `ensureParticipantsLoaded` asks the service for members and when it relies on an
 * earlier answer, by counting the calls.
 */
import { create } from "@bufbuild/protobuf";
import { ChatParticipantSchema, ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { ListParticipantsResponseSchema } from "@proto/ulmera/v1/rpc/chat_pb";
import { expect, test } from "vitest";
import { TestClient } from "@/shell/testing/test-client";
import { ensureParticipantsLoaded } from "./participants";

test("members are listed once for each time in a chat, whatever messages brought of them", async () => {
  const { asClient, chats, stores } = new TestClient();
  const join = () => {
    stores.chats.setKey("hikes", create(ChatSchema));
    // Participants are already in the table before any listing, and must not pass for a full list.
    stores.participants.setKey("hikes", [create(ChatParticipantSchema)]);
  };
  join();
  chats.listParticipants.mockResolvedValue(create(ListParticipantsResponseSchema));
  // Only the first call fails, without an error reaching the test; the second lists, and the third
  // asks nothing, which makes 2.
  chats.listParticipants.mockRejectedValueOnce(new Error("connection lost"));
  for (const _ of ["in vain", "listed", "known"])
    await ensureParticipantsLoaded(asClient(), "hikes");
  expect(chats.listParticipants).toHaveBeenCalledTimes(2);

  // Leaving the chat forgets that it was listed, so joining again costs a third call.
  stores.chats.delKey("hikes");
  join();
  await ensureParticipantsLoaded(asClient(), "hikes");
  expect(chats.listParticipants).toHaveBeenCalledTimes(3);
});
