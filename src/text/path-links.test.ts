/*
 * Checks which entry a path link leads to, with the parameters it yields, and which category a
 * feedback word stands for.
 */
import { FeedbackCategory } from "@proto/ulmera/v1/domain/feedback_pb";
import { expect, test } from "vitest";
import { feedbackCategoryOf, matchPathLink } from "./path-links";

// Parameters stay as written, so "%20" isn't decoded. A handle needs two characters, and a blank
// at the end is enough to refuse "hub ".
test.each([
  ["hub/news", { id: "hub.news", params: {} }],
  ["settings/privacy", { id: "settings", params: { section: "privacy" } }],
  ["settings/other-page", null],
  ["new/forum", { id: "new", params: { kind: "forum" } }],
  ["search/hello%20world", { id: "search", params: { query: "hello%20world" } }],
  ["user/ab", { id: "user", params: { handle: "ab" } }],
  ["user/a", null],
  ["chat/@team/pinned", { id: "chat.pinned", params: { handle: "@team" } }],
  ["chat/@team/msg/123", { id: "chat.message", params: { handle: "@team", msg: "123" } }],
  ["chat/@team/msg/x", null],
  ["hub ", null],
])("the path link %j means %j", (text, expected) => {
  expect(matchPathLink(text)).toEqual(expected);
});

test("feedback without a known category is about a fault", () => {
  const { BUG, IDEA, OTHER } = FeedbackCategory;
  // "x" stands for any unknown word and falls back to BUG.
  expect(["bug", "idea", "other", "x"].map(feedbackCategoryOf)).toEqual([BUG, IDEA, OTHER, BUG]);
});
