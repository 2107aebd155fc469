/*
 * Pins down which posts newsVisibleFor lets through and how NewsZone keeps stored posts, unread
 * counter and announcements in step. Before each test the World, the FakeRpc and the zone are
 * built anew for a web client at version 1.0.0. Posts are then handed to the zone or loaded
 * through it, and the results are read back from the World and the recorded calls.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { ClientPlatform, type NewsPost, NewsPostSchema } from "@proto/ulmera/v1/domain/news_pb";
import { NewsService } from "@proto/ulmera/v1/news/service_pb";
import { beforeEach, expect, test, vi } from "vitest";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { newsVisibleFor } from "@/schema/news-visibility";
import { World } from "../world/world";
import { NewsZone } from "./news-zone";
import { FakeRpc } from "./testing/fake-rpc";

const { DESKTOP, WEB, UNSPECIFIED } = ClientPlatform;

// Columns: the post's platforms and lowest version, the client's platform and version, the
// verdict. An empty platform list fits every client, but UNSPECIFIED matches nothing, even itself.
// Versions compare by number, so "v1.10" passes 1.4.0 because 10 is above 4. An empty client
// version passes only where no lowest version is set.
test.each([
  [[DESKTOP], "", DESKTOP, "1.0.0", true],
  [[DESKTOP], "", WEB, "1.0.0", false],
  [[UNSPECIFIED], "", UNSPECIFIED, "1.0.0", false],
  [[], "", UNSPECIFIED, "", true],
  [[], "1.4.0", WEB, "1.4.0", true],
  [[], "1.4.0", WEB, "v1.10", true],
  [[], "1.4.0", WEB, "1.3.9", false],
  [[], "2.3.4", WEB, "2.3.4-beta", true],
  [[], "0.0.0", WEB, "", false],
])("a post for %j from version %j on platform %i with version %j", (...values) => {
  const [platforms, minVersion, platform, appVersion, isVisible] = values;
  expect(newsVisibleFor({ platforms, minVersion }, { platform, appVersion })).toBe(isVisible);
});

let world: World;
let rpc: FakeRpc;
let news: NewsZone;
const onPublished = vi.fn();
beforeEach(() => {
  world = new World();
  rpc = new FakeRpc();
  // The mock is shared by all tests, so calls left from an earlier one would break
  // `not.toHaveBeenCalled`.
  onPublished.mockClear();
  const context = { platform: WEB, appVersion: "1.0.0" };
  news = new NewsZone(world, rpc.clients.news, { context, onPublished });
  // Echoes the asked id and nothing else, so what gets stored is unread.
  rpc.answer(NewsService, { getNews: ({ id }) => ({ post: { id } }) });
});
const postOf = (fields: MessageInitShape<typeof NewsPostSchema> = {}) =>
  create(NewsPostSchema, { ...fields, id: uuidFromString(randomUuid()) });

test("a live post is counted and announced once, and only if it is new and meant for us", async () => {
  const post = postOf();
  // The first call stores the post and counts 1. The second finds it known, and the desktop post
  // is dropped before any request, which leaves one count and one announcement.
  await news.applyPublished(post);
  await news.applyPublished(post);
  await news.applyPublished(postOf({ platforms: [DESKTOP] }));
  expect([world.newsUnread.get(), onPublished.mock.calls.length]).toEqual([1, 1]);

  // The whole list arrives while the post is fetched: its own count holds the post already.
  const next = postOf();
  rpc.answer(NewsService, {
    getNews({ id }) {
      // Stands in for a refresh that finishes first. `get` looks for the post only after its
      // answer is there, so it isn't new and 2 doesn't become 3.
      world.absorbNews([next], []);
      world.newsUnread.set(2);
      return { post: { id } };
    },
  });
  await news.applyPublished(next);
  expect(world.newsUnread.get()).toBe(2);
});

test("a post that can't be fetched leaves everything as it was", async () => {
  rpc.answer(NewsService, {
    getNews() {
      throw new Error("no line");
    },
  });
  await news.applyPublished(postOf());
  expect([world.tables.news.size, world.newsUnread.get()]).toEqual([0, 0]);
  expect(onPublished).not.toHaveBeenCalled();
});

test("how many are unread says the service, until a post is taken away", async () => {
  const posts = [postOf(), postOf(), postOf({ read: true })] as [NewsPost, NewsPost, NewsPost];
  rpc.answer(NewsService, {
    listNews: { posts, unreadCount: 70 },
    markNewsRead: ({ ids }) => ({ unreadCount: 70 - ids.length }),
  });
  await news.refresh();
  expect(world.newsUnread.get()).toBe(70);
  // The fake takes one id off its 70, and the zone adopts that 69 instead of counting its own
  // posts.
  await news.open(uuidToString(posts[0].id) as string);
  expect(world.newsUnread.get()).toBe(69);
  // Changed so that it no longer concerns this client.
  await news.applyChanged({ ...posts[2], minVersion: "2" });
  // A removal recounts from the stored posts: the first is read by now, the second isn't, so 1
  // replaces 69.
  expect([world.tables.news.size, world.newsUnread.get()]).toEqual([2, 1]);

  await news.markAllRead();
  expect([...world.tables.news.values()].every(({ read }) => read)).toBe(true);
  const before = rpc.calls.length;
  await news.markAllRead();
  // Nothing stored is unread any more, so the second time no request goes out.
  expect(rpc.calls).toHaveLength(before);
});
