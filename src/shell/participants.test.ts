/*
 * Calls ensureParticipantsLoaded repeatedly for one chat on a fake client and compares the number
 * of requests for its members with the expected one.
 */
import { create } from "@bufbuild/protobuf";
import { ChatParticipantSchema, ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { expect, test, vi } from "vitest";
import type { UlmeraClient } from "@/client/current-client";
import { makeWorldTables } from "@/client/world/world-tables";
import { ensureParticipantsLoaded } from "./participants";

test("members are listed once for each time in a chat, whatever messages brought of them", async () => {
  const stores = makeWorldTables();
  const listParticipants = vi.fn(async () => {});
  const client = { stores, chats: { listParticipants } } as unknown as UlmeraClient;
  const join = () => {
    stores.chats.setKey("hikes", create(ChatSchema));
    stores.participants.setKey("hikes", [create(ChatParticipantSchema)]);
  };
  join();
  // Fails the first request only; later ones get the resolving mock again.
  listParticipants.mockRejectedValueOnce(new Error("connection lost"));
  for (const _ of ["in vain", "listed", "known"]) await ensureParticipantsLoaded(client, "hikes");
  // The expected two are the failed request and its repetition, with none for the third call.
  expect(listParticipants).toHaveBeenCalledTimes(2);

  // The mock's count runs on, so three stands for one more request after joining anew.
  stores.chats.delKey("hikes");
  join();
  await ensureParticipantsLoaded(client, "hikes");
  expect(listParticipants).toHaveBeenCalledTimes(3);
});
