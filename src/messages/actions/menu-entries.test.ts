/*
 * Checks which entries a message's menu gets and in what order. Each case states only how it
 * differs from a common base, an own sent message in a group-like chat with nothing special under
 * the pointer. `entriesOf` fills in the rest, calls menuEntries and joins the names with spaces,
 * so an expected menu can be read as one line.
 */
import { create } from "@bufbuild/protobuf";
import { PollSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { expect, test } from "vitest";
import { DEFAULT_CHAT_CAPABILITIES } from "@/derived/messages/capabilities";
import { testRow } from "../list/testing";
import type { ContextTarget } from "./context-target";
import { type MenuFacts, menuEntries } from "./menu-entries";

/**
 * Nothing is selected or pressed; a case overrides single fields of it.
 */
const nothing: ContextTarget = {
  selection: "",
  selectionAnywhere: "",
  entity: "",
  mediaId: null,
  todoItem: null,
  pollOption: null,
  isMediaBubble: false,
  isBigEmoji: false,
};
const offers = { canSearch: true, canForward: true, hasThreads: true };
/**
 * Laid over the default capabilities to make `caps`. Those not named here keep their defaults.
 */
const none = { canSend: false, canPin: false, canForward: false, canDeleteOthers: false };
const noop = () => {};

/**
 * Bubble and target may be given in part as well, which a plain Partial would allow only for the
 * outer fields.
 */
type Case = Partial<Omit<MenuFacts, "bubble" | "target">> & {
  bubble?: Partial<MenuFacts["bubble"]>;
  target?: Partial<ContextTarget>;
};

/**
 * Bubble and target are merged field by field, but a `row` replaces the whole default row. The
 * other facts are spread last, so that a case can override `offers` or `hasFile`.
 */
const entriesOf = ({ bubble, target, ...facts }: Case) =>
  menuEntries({
    bubble: {
      row: testRow(5, { isOwn: true }),
      caps: DEFAULT_CHAT_CAPABILITIES,
      isSelectionMode: false,
      ...bubble,
    },
    target: { ...nothing, ...target },
    isGroupLike: true,
    isOfCall: false,
    hasFile: false,
    offers,
    ...facts,
  }).join(" ");

/**
 * Not sent yet: its id is 0, and it has a key and a pending state instead.
 */
const unsent = testRow(0, { key: "p:x", isOwn: true, sendState: "pending" });
/**
 * Not marked as own, unlike the row that `entriesOf` uses by default.
 */
const others = testRow(5);
const caps = { ...DEFAULT_CHAT_CAPABILITIES, ...none };
/**
 * The handlers are never called here; passing the object is what makes the message a scheduled
 * one.
 */
const scheduledMode = { onSendNow: noop, onCancel: noop };
/**
 * Still open, so its owner is offered closePoll.
 */
const poll = create(PollSchema, { isClosed: false });
const todoItem = { id: 1, text: "Tea", isDone: false };

// Many cases set `threadMode`, which leaves out togglePin, forward, thread and toggleSelected and
// so keeps the lists short. The mention, for example, differs from the own message by those four
// and by the added copyEntity. The next case shows that selected words win over the mention:
// copySelected is there and copyEntity isn't.
test.each<[string, Case, string]>([
  ["an own message", {}, "reply edit copyText togglePin forward thread toggleSelected delete"],
  [
    "one of others, where little is allowed",
    { bubble: { row: others, caps } },
    "copyText thread toggleSelected",
  ],
  [
    "one that was written in a call",
    { isOfCall: true },
    "reply edit copyText togglePin forward delete",
  ],
  [
    "one that is on its way",
    { bubble: { row: unsent }, target: { selection: "tea" } },
    "copySelected searchSelected copyText delete",
  ],
  [
    "a mention",
    { bubble: { threadMode: true }, target: { entity: "@anna" } },
    "reply copyEntity edit copyText delete",
  ],
  [
    "selected words, though they are a mention",
    { bubble: { threadMode: true, row: others }, target: { entity: "@anna", selection: "an" } },
    "reply quoteReply copySelected searchSelected copyText delete",
  ],
  [
    "the words below a photo",
    { bubble: { threadMode: true }, target: { isMediaBubble: true }, hasFile: true },
    "reply edit copyText delete",
  ],
  [
    "the photo",
    { bubble: { threadMode: true }, target: { isMediaBubble: true, mediaId: "a" }, hasFile: true },
    "reply edit copyText download delete",
  ],
  [
    "an item of a list",
    { bubble: { threadMode: true, row: others, caps }, target: { todoItem } },
    "toggleTodo copyTodo copyText",
  ],
  [
    "the chosen option of an own poll",
    {
      bubble: { threadMode: true, row: testRow(5, { isOwn: true, poll }) },
      target: { pollOption: { id: 1, text: "Tea", isChosen: true } },
    },
    "reply copyOption retractVote copyText closePoll delete",
  ],
  [
    "a big emoji while no other screen offers anything",
    {
      bubble: { row: others, caps },
      target: { isBigEmoji: true, selection: "🔥" },
      offers: { ...offers, canSearch: false },
    },
    "copySelected copyText toggleSelected",
  ],
  ["one that is selected", { bubble: { isSelectionMode: true } }, "toggleSelected"],
  [
    "a pinned one while messages are selected",
    { bubble: { isSelectionMode: true, pinnedMode: true } },
    "togglePin delete",
  ],
  ["a scheduled one", { bubble: { threadMode: true, scheduledMode } }, "sendNow cancel"],
])("the menu of %s", (_, facts, expected) => {
  // Comparing the joined text makes a wrong order fail too, as well as a missing, extra or
  // repeated entry.
  expect(entriesOf(facts)).toBe(expected);
});
