/*
 * Tests how relations are asked for, forgotten and turned into what a profile offers. The first
 * test holds back each answer and releases it by hand, which lets answers arrive late or in the
 * wrong order. The second goes through the states of a profile without any client.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { BlockSchema, UserRelationSchema } from "@proto/ulmera/v1/domain/user_pb";
import { ResolveHandleResponseSchema } from "@proto/ulmera/v1/rpc/user_pb";
import { expect, test } from "vitest";
import { idOf, makeUser, TestClient } from "@/shell/testing/test-client";
import { startDmRelationResolver } from "./dm-relation-resolver";
import { dmRelationState, dmRelations, setDmRelation } from "./dm-relations";
import { openProfilePeek, profilePeekUserId } from "./profile-peek";

const relation = (fields: MessageInitShape<typeof UserRelationSchema> = {}) =>
  create(UserRelationSchema, fields);

test("an open card shows what holds after the last block, and nothing to the next user", async () => {
  const { stores, users, asClient } = new TestClient();
  const bob = makeUser({ handle: "bob" });
  const bobId = idOf(bob);
  stores.users.setKey(bobId, bob);
  // One entry for each call of resolveHandle, in the order of the calls; calling an entry answers
  // that question.
  const answers: ((blockedByMe: boolean) => void)[] = [];
  users.resolveHandle.mockImplementation(
    () =>
      new Promise((resolve) => {
        const answer = { owner: { case: "user", value: bob } } as const;
        answers.push((blockedByMe) =>
          resolve(
            create(ResolveHandleResponseSchema, { ...answer, relation: relation({ blockedByMe }) }),
          ),
        );
      }),
  );
  const stop = startDmRelationResolver(asClient());
  // A timer runs after the promise callbacks that are already waiting, so the answers have been
  // dealt with by then.
  const settle = () => new Promise((resolve) => setTimeout(resolve));
  setDmRelation("eve", relation({ canDm: true }));

  openProfilePeek(bobId);
  // The block makes the first question void and asks a second one. That is why answer 0, though it
  // arrives last, must not overwrite answer 1.
  stores.blocks.setKey(bobId, create(BlockSchema));
  answers[1]?.(true);
  answers[0]?.(false);
  await settle();
  expect(dmRelations.get(bobId)?.blockedByMe).toBe(true);
  stores.blocks.delKey(bobId);
  // Only the relation that the block concerned is dropped; Eve's stays until the client stops.
  expect([...dmRelations.keys()]).toEqual(["eve"]);
  answers[2]?.(false);
  await settle();
  expect(dmRelations.get(bobId)?.blockedByMe).toBe(false);

  stores.blocks.setKey(bobId, create(BlockSchema));
  stop();
  // This answer comes after the stop and must leave no relation behind for the next user.
  answers[3]?.(true);
  await settle();
  expect([answers.length, dmRelations.size, profilePeekUserId.get()]).toEqual([4, 0, null]);
});

// The order of the checks shows here: a block wins over permission to write, and a missing
// permission wins over a request already sent. With no relation known, the profile offers to
// write.
test.each([
  ["blocked", { relation: relation({ canDm: true, dmInstant: true }), blocked: true }],
  ["blocked", { relation: relation({ blockedByMe: true }) }],
  ["restricted", { relation: relation(), requested: true }],
  ["requested", { relation: relation({ canDm: true }), requested: true }],
  ["request", { relation: relation({ canDm: true }) }],
  ["write", { relation: relation({ canDm: true, dmInstant: true }) }],
  ["write", {}],
])("a profile offers %s", (state, known) => {
  expect(dmRelationState({ blocked: false, requested: false, ...known })).toBe(state);
});
