/*
 * Checks the mention and command lists and the key moves as plain functions, without rendering
 * anything. The cases share one set of people, members and roles, whose ids are random on each
 * run, so expectations name texts or read an id back from the map.
 */
import { create } from "@bufbuild/protobuf";
import { BotCommandSchema } from "@proto/ulmera/v1/domain/bot_pb";
import { ChatParticipantSchema, ChatRoleSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { type User, UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { expect, test } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { moveInGrid, moveInList } from "./list-keys";
import { mentionItems, slashItems } from "./picker-items";

const people: [name: string, handle: string | undefined][] = [
  ["Me", "me"],
  ["Анна Орлова", "anna"],
  ["Boris", undefined],
];
const users = new Map<string, User>(
  people.map(([displayName, handle]) => [
    randomUuid(),
    create(UserSchema, { displayName, handle }),
  ]),
);
/**
 * A map keeps the order of insertion, so the first key is Me and the third Boris.
 */
const [selfId = "", , borisId = ""] = [...users.keys()];
/**
 * The additional id belongs to no user: that member must not turn up in any result.
 */
const members = [...users.keys(), randomUuid()].map((userId) =>
  create(ChatParticipantSchema, { userId: uuidFromString(userId) }),
);
const role = (name: string, mentionable = true) =>
  create(ChatRoleSchema, { id: uuidFromString(randomUuid()), name, mentionable, color: 2 });
const crew = [role("Sound"), role("Hidden", false), role("Annalists")];

const offered = (query: string, roles = crew) =>
  mentionItems({ roles, members, users, selfId }, query).map(({ insert }) => insert.text);

// Case is ignored, and "ANNA" finds a role as well as a handle. "орл" matches a display name, yet
// the handle is what goes in. "me" finds nothing because it is oneself.
test.each([
  ["", ["@Sound", "@Annalists", "@anna", "Boris"]],
  ["ANNA", ["@Annalists", "@anna"]],
  ["орл", ["@anna"]],
  ["me", []],
])("a mention of “%s” may be meant for %j", (query, expected) => {
  expect(offered(query)).toEqual(expected);
});

test("roles fill the list first; who has no handle is mentioned by id", () => {
  // Of r0 to r39 the first 30 fit, so the last is r29 and no member follows.
  const many = Array.from({ length: 40 }, (_, index) => role(`r${index}`));
  expect(offered("", many)).toHaveLength(30);
  expect(offered("", many).at(-1)).toBe("@r29");
  const [boris] = mentionItems({ roles: [], members, users, selfId }, "boris");
  expect(boris?.insert).toEqual({ kind: "mentionName", text: "Boris", userId: borisId });
});

test("commands are found by their beginning", () => {
  const commands = ["start", "stats"].map((name) => create(BotCommandSchema, { name }));
  const found = (query: string) => slashItems(commands, users, query).map(({ name }) => name);
  expect([found("st"), found("star"), found("tart")]).toEqual([["start", "stats"], ["start"], []]);
});

// A list wraps: up from 0 of 5 is (0 + 5 - 1) % 5 = 4. A grid stops: down from 15 of 20 would be
// 23 and becomes 19, up is 15 - 8 = 7.
test.each([
  [moveInList, "ArrowUp", 0, 5, 4],
  [moveInList, "ArrowDown", 4, 5, 0],
  [moveInList, "ArrowLeft", 4, 5, undefined],
  [moveInGrid, "ArrowDown", 15, 20, 19],
  [moveInGrid, "ArrowUp", 15, 20, 7],
  [moveInGrid, "ArrowLeft", 0, 20, 0],
])("%o: %s from %i of %i", (move, key, active, count, expected) => {
  expect(move(key, active, count)).toBe(expected);
});
