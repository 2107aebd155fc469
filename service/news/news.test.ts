import { ClientPlatform } from "@proto/ulmera/v1/domain/news_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { afterAll, beforeAll, expect, test } from "vitest";
import { outcomeOf } from "../chats/test-tools";
import { TestReader } from "../sync/test-reader";
import { startTestService, type TestService, type TestUser } from "../testing";

let service: TestService;
let anna: TestUser;
let oleg: TestUser;
beforeAll(async () => {
  service = await startTestService();
  anna = await service.createUser({ name: "Anna" });
  oleg = await service.createUser({ name: "Oleg" });
});
afterAll(() => service.stop());

const news = (user = anna) => service.as(user).news;
const asWeb = { platform: ClientPlatform.WEB, appVersion: "1.4.0" };
const titles = async (context = asWeb, page = {}) => {
  const answer = await news().listNews({ ...context, page });
  return { ...answer, titles: answer.posts.map(({ en }) => en?.title) };
};
const post = (title: string, fields = {}) => service.publishNews({ en: { title }, ...fields });
const rings = async () =>
  (await service.as(anna).notification.listNotifications({})).notifications.filter(
    ({ kind }) => kind === NotificationKind.NEWS,
  );

test("posts reach the clients that they are for, in pages, pinned ones first", async () => {
  await titles();
  const pinned = post("pinned", { pinned: true });
  post("old", { minVersion: "1.4" });
  post("desktop", { platforms: [ClientPlatform.DESKTOP] });
  post("future", { minVersion: "v1.10" });
  post("new");
  const first = await titles(asWeb, { limit: 2 });
  expect(first).toMatchObject({ titles: ["pinned", "new"], unreadCount: 3 });
  const rest = await titles(asWeb, { limit: 2, cursor: first.page?.nextCursor });
  expect(rest.titles).toEqual(["old"]);
  expect((await titles({ platform: ClientPlatform.DESKTOP, appVersion: "2" })).titles).toHaveLength(
    5,
  );
  expect(await rings()).toHaveLength(3);

  // What counts as unread is what this client last asked for.
  await titles();
  const ids = pinned.id ? [pinned.id] : [];
  expect((await news().markNewsRead({ ids })).unreadCount).toBe(2);
  expect((await titles()).posts[0]).toMatchObject({ read: true });
  expect((await news(oleg).getNews({ id: pinned.id })).post?.read).toBe(false);
});

test("everybody has one reaction to a post, and hears at once of posts that come, change and go", async () => {
  const reader = new TestReader(service, oleg);
  const published = post("party");
  const { id } = published;
  const react = (user: TestUser, emoji: string) => news(user).setNewsReaction({ id, emoji });
  await react(oleg, "🔥");
  await react(anna, "🎉");
  const { post: seen } = await react(anna, "🔥");
  expect(seen?.reactions).toMatchObject([{ emoji: "🔥", count: 2, mine: true }]);
  expect((await react(anna, "")).post?.reactions).toMatchObject([{ count: 1, mine: false }]);
  expect(await outcomeOf(react(anna, "great"))).toBe("validation");

  const before = (await rings()).length;
  service.changeNews({ ...published, pinned: true });
  service.removeNews(published);
  expect(reader.take().filter((event) => event.startsWith("ephemeral"))).toEqual([
    "ephemeral newsPublished",
    "ephemeral newsChanged",
    "ephemeral newsRemoved",
  ]);
  expect((await rings()).length).toBe(before - 1);
  expect(await outcomeOf(news().getNews({ id }))).toBe("notFound");
});
