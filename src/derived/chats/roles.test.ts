/*
 * Checks the order in which a member's roles are shown, and how a role's colour number becomes a
 * colour.
 */
import { create } from "@bufbuild/protobuf";
import { ChatPermission, ChatRoleSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { expect, test } from "vitest";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { ROLE_COLORS, roleColor, sortedRolesOf, topRoleColor } from "./roles";

test("a member shows coloured roles first, then those that may do more, else by their order", () => {
  const rights = [ChatPermission.KICK, ChatPermission.BAN];
  // Each row is a name, a colour place and how many of the two rights the role gets.
  const roles = [
    ["plain", 0, 2],
    ["first red", 1, 1],
    ["second red", 1, 1],
    ["orange", 2, 2],
    ["of others", 3, 2],
  ].map(([name, color, count]) =>
    create(ChatRoleSchema, {
      id: uuidFromString(randomUuid()),
      name: name as string,
      color: color as number,
      permissions: rights.slice(0, count as number),
    }),
  );
  // The last role is left out: it would tie with "orange" if roles of others counted.
  const texts = roles.slice(0, 4).flatMap(({ id }) => uuidToString(id) ?? []);
  // "plain" comes last despite its two rights, as it has no colour. The reds tie, and a stable
  // sort keeps their order.
  expect(sortedRolesOf(texts, roles).map(({ name }) => name)).toEqual([
    "orange",
    "first red",
    "second red",
    "plain",
  ]);
  expect(topRoleColor(texts, roles)).toBe(ROLE_COLORS[1]);
  // Places wrap after 14: 15 gives (15 - 1) % 14 = 0, the first colour.
  expect([0, 14, 15].map(roleColor)).toEqual([undefined, ROLE_COLORS[13], ROLE_COLORS[0]]);
});
