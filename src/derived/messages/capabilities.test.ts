/*
 * Checks chatCapabilities against a table of situations. Each case gives only the facts that
 * differ from a plain member's, missing fills in the rest and turns the result into the names of
 * what is refused, and the test compares that text. An empty text means that everything is
 * allowed.
 */
import { create } from "@bufbuild/protobuf";
import { ChatKind, ChatPermission, ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import { expect, test } from "vitest";
import { type CapabilityVariant, chatCapabilities } from "./capabilities";

type Case = {
  kind: ChatKind;
  rights?: ChatPermission[];
  forbidden?: ContentKind[];
  isGuest?: boolean;
  isClosed?: boolean;
  variant?: CapabilityVariant;
};

/** The names of what may not be done, without "can". */
function missing({
  kind,
  rights = [],
  forbidden = [],
  isGuest = false,
  variant,
  ...facts
}: Case): string {
  const capabilities = chatCapabilities(
    {
      chat: create(ChatSchema, { kind }),
      can: (right) => rights.includes(right),
      isGuest,
      ...facts,
      policy: { forbidden, forbidForwardsOut: false },
    },
    variant,
  );
  // The slice cuts off "can", so canPin becomes "Pin". The names come in the order of the returned
  // object's keys, and the expected texts have to follow it.
  const names = Object.entries(capabilities).flatMap(([name, can]) => (can ? [] : name.slice(3)));
  return names.join(" ");
}

const { GROUP, CHANNEL, DIRECT, SAVED } = ChatKind;
const { PIN_MESSAGES, MANAGE_MESSAGES, MANAGE_EVENTS, POST_MESSAGES, MANAGE_TOPICS } =
  ChatPermission;
const { PHOTO, VIDEO, TEXT, LINK, POLL } = ContentKind;
/**
 * Neither MANAGE_TOPICS nor POST_MESSAGES is among these, so a moderator still can't write in a
 * closed topic or a channel until the case adds the right.
 */
const moderator = [PIN_MESSAGES, MANAGE_MESSAGES, MANAGE_EVENTS];

// Photos and videos share one capability, which is lost only when both are forbidden; TEXT and
// LINK take nothing away, as no capability asks for them. Direct chats and saved messages need no
// rights to pin or delete, but only a direct chat allows events without one. A guest and the
// minimal variant keep DeleteOthers, since it depends on the right alone. React never appears,
// because no case sets isPeek.
test.each<[string, Case, string]>([
  ["a member of a group", { kind: GROUP }, "Pin DeleteOthers CreateEvent"],
  [
    "a closed topic",
    { kind: ChatKind.TOPIC, rights: moderator, isClosed: true },
    "Send AttachPhotoVideo AttachFile AttachMusic Voice VideoNote Poll Todo Schedule",
  ],
  [
    "a closed topic, for whoever may open it",
    { kind: ChatKind.TOPIC, rights: [...moderator, MANAGE_TOPICS], isClosed: true },
    "",
  ],
  ["a moderator", { kind: GROUP, rights: moderator }, ""],
  ["a direct chat", { kind: DIRECT }, "Poll"],
  ["saved messages", { kind: SAVED }, "Poll CreateEvent"],
  [
    "a reader of a channel",
    { kind: CHANNEL, rights: moderator },
    "Send AttachPhotoVideo AttachFile AttachMusic Voice VideoNote Poll Todo Schedule",
  ],
  ["an author of a channel", { kind: CHANNEL, rights: [...moderator, POST_MESSAGES] }, ""],
  ["photos forbidden", { kind: GROUP, rights: moderator, forbidden: [PHOTO, TEXT, LINK] }, ""],
  [
    "photos and videos forbidden",
    { kind: GROUP, rights: moderator, forbidden: [PHOTO, VIDEO, POLL] },
    "AttachPhotoVideo Poll",
  ],
  [
    "above the policy",
    {
      kind: GROUP,
      rights: [...moderator, ChatPermission.OVERRIDE_CONTENT_POLICY],
      forbidden: [PHOTO, VIDEO, POLL],
    },
    "",
  ],
  [
    "a guest",
    { kind: GROUP, rights: moderator, isGuest: true },
    "Poll Todo Pin Forward Schedule Draft CreateEvent",
  ],
  [
    "beside a call",
    { kind: GROUP, rights: moderator, variant: "minimal" },
    "AttachPhotoVideo AttachFile AttachMusic Voice VideoNote Poll Todo Pin Forward Schedule Draft CreateEvent",
  ],
])("what can't be done: %s", (_, facts, expected) => {
  expect(missing(facts)).toBe(expected);
});
