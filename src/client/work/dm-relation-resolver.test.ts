/*
 * Runs the resolver on a set of tables with a fake lookup whose answers the test gives by hand, so
 * that they can come in the wrong order. Each lookup adds one entry to answers, and its index
 * tells which question is being answered.
 */
import { create } from "@bufbuild/protobuf";
import { BlockSchema, UserRelationSchema, UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { expect, test, vi } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { clientAtom, dmRelations, openProfilePeek, type UlmeraClient } from "../current-client";
import { makeWorldTables } from "../world/world-tables";
import { startDmRelationResolver } from "./dm-relation-resolver";

test("an open card shows what holds after the last block, and nothing to the next user", async () => {
  const userId = randomUuid();
  const user = create(UserSchema, { id: uuidFromString(userId), handle: "bob" });
  const stores = makeWorldTables();
  stores.users.setKey(userId, user);
  const answers: ((blockedByMe: boolean) => void)[] = [];
  const resolveHandle = vi.fn(
    () =>
      new Promise((resolve) => {
        answers.push((blockedByMe) =>
          resolve({
            owner: { case: "user", value: user },
            relation: create(UserRelationSchema, { blockedByMe }),
          }),
        );
      }),
  );
  const client = { stores, users: { resolveHandle } } as unknown as UlmeraClient;
  const stop = startDmRelationResolver(client);
  clientAtom.set(client);
  // A timer fires after the awaits that an answer sets going, so the checks see what came of it.
  const settle = () => new Promise((resolve) => setTimeout(resolve));

  openProfilePeek(userId);
  stores.blocks.setKey(userId, create(BlockSchema));
  // The block outdated question 0 and asked question 1. Answered last, question 0 says false, and
  // true has to stay.
  answers[1]?.(true);
  answers[0]?.(false);
  await settle();
  expect(dmRelations.get(userId)?.blockedByMe).toBe(true);
  stores.blocks.delKey(userId);
  expect(dmRelations.size).toBe(0);
  answers[2]?.(false);
  await settle();
  expect(dmRelations.get(userId)?.blockedByMe).toBe(false);

  stores.blocks.setKey(userId, create(BlockSchema));
  stop();
  clientAtom.set(null);
  // The new block asked question 3, but stop cleared the questions, so this answer matches none
  // and is dropped.
  answers[3]?.(true);
  await settle();
  expect([answers.length, dmRelations.size]).toEqual([4, 0]);
});
