/*
 * Starts one service with the large seed and checks what the planted data looks like to the people
 * in it. Some tests ask through the RPC clients or plain HTTP, others read the engine's tables
 * directly. All of them share the service and its data, so what one test changes is there for the
 * next. The test that creates a chat and restarts the service stands last for that reason.
 */
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import { afterAll, beforeAll, expect, test } from "vitest";
import { dayMs, minuteMs } from "@/lib/durations";
import type { RpcClients } from "@/wire/rpc-clients";
import { idText } from "../core/ids";
import { accountByEmail } from "../identity/accounts";
import { startTestService, type TestService } from "../testing";
import { emailOf, PASSWORD, signInLines } from "./leads";

let service: TestService;

// Starting includes planting all the data, so the hook gets 60 seconds.
beforeAll(async () => {
  service = await startTestService({ seed: "large" });
}, 60_000);
afterAll(() => service.stop());

/**
 * The client acts as the account whose email the seed derives from the name; no password is
 * involved.
 */
function as(name: string): RpcClients {
  const id = accountByEmail(service.engine, emailOf(name))?.id ?? "";
  return service.as({ id, sessionId: "" });
}

/**
 * Looks only among the chats in this person's own state and takes the first with exactly this
 * title. The error names both, so a renamed chat is quick to find.
 */
async function chatOf(name: string, title: string): Promise<Chat> {
  const { bundle } = await as(name).sync.getUserState({});
  const chat = bundle?.chats.find((each) => each.title === title);
  if (!chat) throw new Error(`${name} has no chat "${title}"`);
  return chat;
}

test("everybody whom the console names can sign in", async () => {
  const lines = signInLines(service.engine).join("\n");
  for (const name of ["anna", "oleg", "emily", "tom", "new"]) {
    expect(lines).toContain(emailOf(name));
    // Goes through the real sign-in over HTTP, which `as` skips, so the printed email and the
    // password are tried together.
    const response = await fetch(`${service.url}v1/auth/flow`, {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify({
        kind: "signin",
        method: "password",
        email: emailOf(name),
        password: PASSWORD,
      }),
    });
    expect(await response.json()).toMatchObject({ status: "completed" });
  }
});

test("the group to look at holds every kind of content", async () => {
  const { timelineId } = await chatOf("anna", "Запуск осенью");
  const messages = service.engine.tables.messages.where("timeline = ?", idText(timelineId));
  const kinds = new Set(messages.map(({ contentKind }) => contentKind));
  // A numeric enum lists its names beside its values. A name becomes NaN, which isn't above 0, so
  // names and the zero value both drop out.
  const all = Object.values(ContentKind).filter((kind) => Number(kind) > 0);
  // Comparing the missing kinds with an empty list makes a failure print which ones are missing.
  expect(all.filter((kind) => !kinds.has(kind as ContentKind))).toEqual([]);
  const actions = new Set(messages.map(({ action }) => action?.kind.case));
  // Messages without an action give undefined, which is filtered out. The list is exact and
  // sorted: a new kind of action in the story has to be added here in its alphabetical place.
  expect([...actions].filter(Boolean).sort()).toEqual([
    "avatarChanged",
    "callEnded",
    "callStarted",
    "chatCreated",
    "eventCreated",
    "memberBanned",
    "memberJoined",
    "memberKicked",
    "memberLeft",
    "messagePinned",
    "ownershipTransferred",
    "titleChanged",
  ]);
  expect(messages.some(({ reply }) => reply?.quote)).toBe(true);
  expect(messages.some(({ forward }) => forward)).toBe(true);
  expect(messages.some(({ editedAtMs }) => editedAtMs)).toBe(true);
  expect(messages.some(({ isDeleted }) => isDeleted)).toBe(true);
  expect(messages.some(({ threadRootMsgId }) => threadRootMsgId)).toBe(true);
  const card = messages.find(({ webPageId }) => webPageId)?.webPageId;
  expect(service.engine.tables.webPages.get(idText(card))).toMatchObject({ pending: false });
});

test("the story ends a few minutes ago, and the service's time goes on from now", async () => {
  const { tables, clock } = service.engine;
  // The condition holds for every row and is there to carry the ordering, which brings the newest
  // message first.
  const latest = tables.messages.first("1 = 1 ORDER BY created DESC")?.createdAtMs;
  const minutes = (clock.now() - Number(latest)) / minuteMs;
  expect(minutes).toBeGreaterThan(1);
  expect(minutes).toBeLessThan(60);
  // The story moves the service's clock while it is played. Less than 5 ms of difference shows
  // that all of this was taken back at the end.
  expect(Math.abs(clock.now() - Date.now())).toBeLessThan(5);
});

test("notifications of every kind wait for Anna", async () => {
  const { notifications } = await as("anna").notification.listNotifications({ unreadOnly: true });
  const kinds = new Set(notifications.map(({ kind }) => kind));
  const all = Object.values(NotificationKind).filter((kind) => Number(kind) > 0);
  expect(all.filter((kind) => !kinds.has(kind as NotificationKind))).toEqual([]);
  // Not a set: a second invite of the same kind would fail the comparison.
  const invites = notifications.map(({ invite }) => invite?.kind.case).filter(Boolean);
  expect(invites.sort()).toEqual(["chatInvite", "chatJoinRequest", "dmRequest"]);
});

test("Anna has met, meets soon and meets every week", async () => {
  const now = service.clock.now();
  // Eleven days in all. A weekly meeting falls into such a range once or twice, and the story has
  // to place it so that it comes twice.
  const range = { fromMs: BigInt(now - 2 * dayMs), toMs: BigInt(now + 9 * dayMs) };
  const { items, coverFiles } = await as("anna").event.getAgenda(range);
  const titles = items.map(({ event }) => event?.title);
  // Slicing checks the order too: the recording comes first, then the earlier of the two meetings.
  expect(titles.slice(0, 2)).toEqual(["Recording, day one", "Планёрка запуска"]);
  expect(titles.filter((title) => title === "Планёрка запуска")).toHaveLength(2);
  expect(titles).toContain("Soup safari");
  expect(coverFiles).toHaveLength(1);
});

test("the news is there in both languages, with covers, and partly read", async () => {
  const { posts, files, unreadCount } = await as("anna").news.listNews({});
  // Three posts, three cover files, and one post still unread.
  expect([posts.length, files.length, unreadCount]).toEqual([3, 3, 1]);
  expect(posts.every(({ ru, en }) => ru?.bodyMd && en?.bodyMd)).toBe(true);
  expect(posts[0]?.pinned).toBe(true);
});

test("Anna's bot shows its controls and its keyboard", async () => {
  const [bot] = (await as("anna").bot.listMyBots({})).bots;
  // The answer carries the chat with the bot, whose ids the following calls need.
  const { chat } = await as("anna").invite.requestDm({ userId: bot?.user?.id });
  const { timelineId, id: chatId } = chat ?? {};
  const { messages } = await as("anna").timeline.getHistory({ timelineId, direction: 1 });
  const controls = messages.flatMap(({ components }) =>
    components.flatMap((row) => row.components),
  );
  // A set keeps the order of first appearance, so a button has to come before the first select.
  expect([...new Set(controls.map(({ kind }) => kind.case))]).toEqual(["button", "select"]);
  // The keyboard is read from the state of the chat, not from its messages.
  expect((await as("anna").sync.getChatState({ chatId })).replyKeyboard?.rows).toHaveLength(2);
});

test("the long chat has no holes, and its replies lead far back", async () => {
  const { timelineId } = await chatOf("anna", "Neighbours");
  const { messages } = await as("anna").timeline.getHistory({
    timelineId,
    anchorMsgId: 4000n,
    direction: 3,
    limit: 100,
  });
  expect(messages.length).toBe(100);
  // Counts how many ids back a reply points: 4000 answering 3050 gives 950. A message that answers
  // nothing counts as 0, so a minimum of 0 also rules out replies to later messages.
  const distances = service.engine.tables.messages
    .where("timeline = ?", idText(timelineId))
    .map(({ msgId, reply }) => (reply ? Number(msgId - reply.toMsgId) : 0));
  expect(distances.length).toBe(5000);
  expect(Math.min(...distances)).toBe(0);
  expect(Math.max(...distances)).toBeGreaterThan(900);
  const { participantsCount } = await as("anna").sync.getChatState({
    chatId: (await chatOf("anna", "Весь город гуляет")).id,
  });
  expect(participantsCount).toBe(250);
});

test("a later start keeps what people have done since", async () => {
  const { chat } = await as("tom").chat.createChat({ kind: ChatKind.GROUP, title: "Mine" });
  await service.restart();
  // `chatOf` throws if the restart lost the chat, and the id shows that it is still the same one.
  expect((await chatOf("tom", "Mine")).id).toEqual(chat?.id);
});
