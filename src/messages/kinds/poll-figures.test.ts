/*
 * Checks `pollFigures` against a table of small polls. Each case gives bare counts, from which
 * `figures` builds a poll, and the result is folded into short strings so that a row shows an
 * option's mark, share and bar together.
 */
import { create } from "@bufbuild/protobuf";
import { PollSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { expect, test } from "vitest";
import { pollFigures } from "./poll-figures";

/**
 * `counts` and `voters` are what the poll itself says, without a pending vote.
 */
type Case = {
  counts: number[];
  voters: number;
  chosen?: number[];
  pending?: number[];
  isClosed?: boolean;
};

/** "2 67% 100": the option, its share and the length of its bar; a star for an own choice. */
function figures({ counts, voters, chosen = [], pending, isClosed }: Case) {
  // Ids start at 1, so the first count belongs to the option that `chosen` and `pending` call 1.
  const poll = create(PollSchema, {
    options: counts.map((votersCount, index) => ({ optionId: index + 1, votersCount })),
    votersTotal: voters,
    isClosed,
  });
  // Null says that no vote is on its way; an empty list would say that the user has just chosen
  // nothing.
  const { options, total, showsResults } = pollFigures(poll, new Set(chosen), pending ?? null);
  const rows = options.map(
    ({ optionId, isChosen, percent, fillRatio }) =>
      `${isChosen ? "*" : ""}${optionId} ${percent}% ${Math.round(fillRatio * 100)}`,
  );
  return [total, showsResults, ...rows];
}

// Counts of 2 and 1 with a pending vote for option 1 become 3 and 1 among 4 people: 75% and 25%,
// with bars of 3/3 and 1/3.
test.each<[string, Case, ReturnType<typeof figures>]>([
  ["before voting", { counts: [2, 1], voters: 3 }, [3, false, "1 67% 100", "2 33% 50"]],
  ["nobody voted", { counts: [0, 0], voters: 0 }, [0, false, "1 0% 0", "2 0% 0"]],
  [
    "shares needn't add up",
    { counts: [1, 1, 1], voters: 3, isClosed: true },
    [3, true, "1 33% 100", "2 33% 100", "3 33% 100"],
  ],
  [
    "a vote on its way counts",
    { counts: [2, 1], voters: 3, pending: [1] },
    [4, true, "*1 75% 100", "2 25% 33"],
  ],
  [
    "one that is known counts once",
    { counts: [3, 1], voters: 4, chosen: [1], pending: [1] },
    [4, true, "*1 75% 100", "2 25% 33"],
  ],
  [
    "several choices are one voter",
    { counts: [0, 0, 1], voters: 1, pending: [1, 2] },
    [2, true, "*1 50% 100", "*2 50% 100", "3 50% 100"],
  ],
])("%s", (_, given, expected) => {
  expect(figures(given)).toEqual(expected);
});
