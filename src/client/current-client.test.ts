import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { BlockSchema, UserRelationSchema } from "@proto/ulmera/v1/domain/user_pb";
import { expect, test } from "vitest";
import {
  clientAtom,
  dmRelationState,
  dmRelations,
  openProfilePeek,
  profilePeekUserId,
  setDmRelation,
  type UlmeraClient,
  ulmera,
  ulmeraOrNull,
} from "./current-client";
import { makeWorldTables } from "./world/world-tables";

const clientWith = (stores: object) => ({ stores }) as UlmeraClient;
const relation = (fields: MessageInitShape<typeof UserRelationSchema> = {}) =>
  create(UserRelationSchema, fields);

test("there is one client, and asking for it without one says so", () => {
  expect(() => ulmera()).toThrow("ulmera(): клиент не инициализирован (разлогинен?)");
  expect(ulmeraOrNull()).toBeNull();
  const client = clientWith(makeWorldTables());
  clientAtom.set(client);
  expect([ulmera(), ulmeraOrNull()]).toEqual([client, client]);
  clientAtom.set(null);
});

test("what a user may do with others goes with him, and with every block", () => {
  const tables = makeWorldTables();
  clientAtom.set(clientWith(tables));
  for (const userId of ["bob", "eve"]) setDmRelation(userId, relation({ canDm: true }));
  openProfilePeek("bob");
  tables.blocks.setKey("bob", create(BlockSchema));
  expect([...dmRelations.keys()]).toEqual(["eve"]);
  setDmRelation("bob", relation({ blockedByMe: true }));
  tables.blocks.delKey("bob");
  expect([...dmRelations.keys()]).toEqual(["eve"]);

  clientAtom.set(null);
  expect([dmRelations.size, profilePeekUserId.get()]).toEqual([0, null]);
});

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
