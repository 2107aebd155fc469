/*
 * Checks the full sentences for service messages next to their short labels, so that both are seen
 * for the same action. Sentences take names and snippets from a context of callbacks, labels take
 * a new owner's name from user records, and the two sources are built from the same names. The
 * main table reads each action in Russian and English from one viewer's side. The tests after it
 * cover the viewer's own calls, other kinds of chats, unknown actions and the summary of a group
 * call.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import {
  CallOutcome,
  JoinMethod,
  type MessageActionSchema,
  MessageSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { afterAll, expect, test } from "vitest";
import { setLanguage } from "@/i18n/i18n";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { serviceActionText } from "./service-labels";
import { groupCallSummary, type ServiceTextContext, serviceMessageText } from "./service-texts";

afterAll(() => setLanguage("en"));

/**
 * Ann is the usual sender, Ben is the viewer, and Cat is the one to whom things happen.
 */
const [ann, ben, cat] = [randomUuid(), randomUuid(), randomUuid()];
const names = new Map([
  [ann, "Ann"],
  [ben, "Ben"],
  [cat, "Cat"],
]);
/**
 * The same names as user records, because `serviceActionText` looks up records while the sentences
 * ask `userName`.
 */
const users = new Map(
  Array.from(names, ([id, displayName]) => [id, create(UserSchema, { displayName })] as const),
);
const context: ServiceTextContext = {
  // A question mark in a result would show that a wrong id was asked for.
  userName: (id) => names.get(id) ?? "?",
  selfId: ben,
  // Message 7 has a snippet and others have none, which gives a pinned message both of its
  // wordings.
  messageSnippet: (msgId) => (msgId === 7n ? "Hi" : null),
};

type Kind = MessageInitShape<typeof MessageActionSchema>["kind"];
/**
 * A missing sender is passed as null, since undefined would bring back the default, Ann.
 */
const report = (kind: Kind, senderId: string | null = ann) =>
  create(MessageSchema, {
    action: { kind },
    senderUserId: senderId === null ? undefined : uuidFromString(senderId),
  });

/**
 * Removal names the person in `byUserId` and not the sender: Ann sends the report, yet the
 * sentence says that Ben removed Cat. The ban leaves that field out and reads "Someone". Cat's id
 * also stands in for a file's id in the avatar row, where it matters just that there is one.
 */
const [userId, byUserId] = [uuidFromString(cat), uuidFromString(ben)];
/**
 * Without a `userId`, the sentence is about the sender, as in "Ann joined".
 */
const joined = (via: JoinMethod): Kind => ({ case: "memberJoined", value: { via } });
/**
 * Zero seconds means that no duration is shown. A completed call of 3725 seconds reads 1:02:05,
 * which is 3600 + 120 + 5, while a missed call shows none even with 5 seconds given.
 */
const called = (reason: CallOutcome, durationSeconds = 0): Kind => ({
  case: "dmCallEnded",
  value: { reason, durationSeconds },
});

/** Each action with its full sentence in both languages and its short label. */
test.each<[Kind, english: string, russian: string, label: string]>([
  [
    { case: "chatCreated", value: { title: "Club" } },
    "Ann created the group «Club»",
    "Ann создал группу «Club»",
    "Group created",
  ],
  [
    { case: "topicCreated", value: { title: "Rules" } },
    "Ann created the topic «Rules»",
    "Ann создал тему «Rules»",
    "Topic created",
  ],
  [
    { case: "titleChanged", value: { newTitle: "$& {{actor}} <b>" } },
    "Ann changed the title to «$& {{actor}} <b>»",
    "Ann изменил название на «$& {{actor}} <b>»",
    "Title changed",
  ],
  [
    { case: "avatarChanged", value: { newAvatarFileId: userId } },
    "Ann updated the photo",
    "Ann обновил фото",
    "Photo updated",
  ],
  [
    { case: "avatarChanged", value: {} },
    "Ann removed the photo",
    "Ann удалил фото",
    "Photo removed",
  ],
  [joined(JoinMethod.SELF_JOIN), "Ann joined", "Ann вступил(а)", "Member added"],
  [
    joined(JoinMethod.LINK),
    "Ann joined via invite link",
    "Ann вступил по ссылке-приглашению",
    "Joined via link",
  ],
  [
    joined(JoinMethod.REQUEST_APPROVED),
    "Ann joined the group",
    "Ann вступил в группу",
    "Joined the group",
  ],
  [
    joined(JoinMethod.INVITE_ACCEPTED),
    "Ann joined by invitation",
    "Ann вступил по приглашению",
    "Joined by invitation",
  ],
  [
    { case: "memberLeft", value: {} },
    "Ann left the group",
    "Ann вышел из группы",
    "Member removed",
  ],
  [
    { case: "memberKicked", value: { userId, byUserId } },
    "Ben removed Cat",
    "Ben удалил Cat",
    "Member removed",
  ],
  [
    { case: "memberBanned", value: { userId } },
    "Someone banned Cat",
    "Кто-то забанил(а) Cat",
    "Member removed",
  ],
  [
    { case: "messagePinned", value: { msgId: 7n } },
    "Ann pinned “Hi”",
    "Ann закрепил «Hi»",
    "Pinned a message",
  ],
  [
    { case: "messagePinned", value: { msgId: 8n } },
    "Ann pinned a message",
    "Ann закрепил сообщение",
    "Pinned a message",
  ],
  [
    { case: "ownershipTransferred", value: { toUserId: userId } },
    "Ann transferred ownership to Cat",
    "Ann передал(а) владение Cat",
    "Cat is now the owner",
  ],
  [{ case: "callStarted", value: {} }, "Ann started a call", "Ann начал звонок", "Call started"],
  [
    { case: "callEnded", value: { durationSeconds: 65 } },
    "Call ended · 1:05",
    "Звонок завершён · 1:05",
    "Call ended",
  ],
  [{ case: "callEnded", value: {} }, "Call ended", "Звонок завершён", "Call ended"],
  [
    { case: "eventCreated", value: { title: "Party" } },
    "Ann created the event “Party”",
    "Ann создал событие «Party»",
    "Event “Party”",
  ],
  [
    called(CallOutcome.COMPLETED, 3725),
    "Incoming call · 1:02:05",
    "Входящий звонок · 1:02:05",
    "Call",
  ],
  [called(CallOutcome.COMPLETED), "Incoming call", "Входящий звонок", "Call"],
  [called(CallOutcome.MISSED, 5), "Missed call", "Пропущенный звонок", "Missed call"],
  [called(CallOutcome.DECLINED), "Declined call", "Отклонённый звонок", "Call declined"],
  [called(CallOutcome.BUSY), "Incoming call", "Входящий звонок", "Busy"],
  [called(CallOutcome.CANCELLED), "Missed call", "Пропущенный звонок", "Cancelled call"],
])("%o", async (kind, english, russian, label) => {
  const message = report(kind);
  // Russian goes first so that English is set for the label below and for the tests after the
  // table.
  await setLanguage("ru");
  // The title `$& {{actor}} <b>` must come through unchanged: it looks like a replacement pattern,
  // a placeholder and markup, and none of them may be acted on.
  expect(serviceMessageText(message, context, ChatKind.GROUP)).toBe(russian);
  await setLanguage("en");
  expect(serviceMessageText(message, context, ChatKind.GROUP)).toBe(english);
  // The label tells less than the sentence: leaving, removal and a ban are one and the same here,
  // though the sentences differ.
  expect(serviceActionText(message.action, ChatKind.GROUP, users)).toBe(label);
});

test("the caller's own calls read otherwise", () => {
  // Ben is both sender and viewer here, which makes the calls his own. A cancelled call then reads
  // "Cancelled call", while the table expects "Missed call" for the one who was called. An outcome
  // of `MISSED` reads the same from both sides.
  const texts = [CallOutcome.COMPLETED, CallOutcome.CANCELLED, CallOutcome.MISSED].map((reason) =>
    serviceMessageText(report(called(reason), ben), context, ChatKind.DIRECT),
  );
  expect(texts).toEqual(["Outgoing call", "Cancelled call", "Missed call"]);
  // Neither the viewer nor the sender is known. Two missing ids must not count as the same person,
  // or the call would read as outgoing.
  const nobody = { ...context, selfId: null };
  expect(serviceMessageText(report(called(CallOutcome.BUSY), null), nobody, null)).toBe(
    "Incoming call",
  );
});

test("channels and forums are created under their own names", () => {
  // Without a sender the sentence begins with "Someone".
  const created = report({ case: "chatCreated", value: { title: "News" } }, null);
  expect(serviceMessageText(created, context, ChatKind.CHANNEL)).toBe(
    "Someone created the channel «News»",
  );
  // The label follows the chat's kind passed in, so one action gives two different labels.
  const labels = [ChatKind.CHANNEL, ChatKind.FORUM].map((kind) =>
    serviceActionText(created.action, kind),
  );
  expect(labels).toEqual(["Channel created", "Forum created"]);
});

test("an action that this version doesn't know", () => {
  // No case is set, as when the action is of a kind missing from the schema. The sentence is null,
  // which leaves the decision to the caller, while the label falls back to a general one.
  const unknown = report({ case: undefined });
  expect(serviceMessageText(unknown, context, ChatKind.GROUP)).toBeNull();
  expect(serviceActionText(unknown.action)).toBe("Service message");
});

test("a group call in one line", () => {
  const started = report({ case: "callStarted", value: {} });
  // Ben ends the call that Ann started, so the two messages have different senders.
  const ended = (durationSeconds: number) =>
    report({ case: "callEnded", value: { durationSeconds } }, ben);
  // The name comes from the message that started the call and the duration from the one that ended
  // it: 65 seconds read 1:05.
  expect(groupCallSummary(ended(65), started, context)).toBe("Call · Ann · 1:05");
  // An empty starting message has no sender, hence "Someone", and a duration of zero drops the
  // last part together with its separator.
  expect(groupCallSummary(ended(0), create(MessageSchema), context)).toBe("Call · Someone");
});
