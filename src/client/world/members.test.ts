/*
 * Tests the order, the identity and the cost of the member lists that `withMembers` builds and
 * `placeOf` searches.
 */
import { create } from "@bufbuild/protobuf";
import { ChatParticipantSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { expect, test } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { type Members, placeOf, withMembers } from "./members";

const member = (userId: string, nickname = "") =>
  create(ChatParticipantSchema, { userId: uuidFromString(userId), nickname });

test("people keep their places, newcomers stand at the end, and what says the same stays", () => {
  const [anna, boris, clara] = [randomUuid(), randomUuid(), randomUuid()] as const;
  // Anna comes twice in one call. Her second row finds the place of the first and equals it, so
  // the list has two members.
  const two = withMembers([], [member(anna), member(boris), member(anna)]);
  expect(withMembers(two, [member(boris)])).toBe(two);
  const three = withMembers(two, [member(clara), member(boris, "Bob")]);
  expect(three).toEqual([member(anna), member(boris, "Bob"), member(clara)]);
  // Also of a list that has gone on, and of one that somebody else made.
  for (const list of [two, three, three.toSpliced(0, 1)]) {
    // `two` lost its index when `three` was made from it, and the spliced list never had one.
    // `placeOf` has to build both anew and still find the right places.
    expect(list.map(({ userId }) => userId)).toEqual(
      [anna, boris, clara].filter((id) => placeOf(list, id) >= 0).map(uuidFromString),
    );
  }
});

test("a large chat that is listed page by page costs no more for each further page", () => {
  const pages = Array.from({ length: 200 }, () =>
    Array.from({ length: 50 }, () => member(randomUuid())),
  );
  const listAll = () => {
    const start = performance.now();
    // 200 pages of 50 make 10,000 members. The index passes from each list to the next; built anew
    // for each page, it would make later pages dearer.
    const members = pages.reduce<Members>((known, page) => withMembers(known, page), []);
    expect(members).toHaveLength(10_000);
    return performance.now() - start;
  };
  // The best of several: a busy machine is no fault of the list.
  expect(Math.min(...Array.from({ length: 5 }, listAll))).toBeLessThan(200);
});
