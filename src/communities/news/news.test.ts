/*
 * Checks the order of the news, and that opening a post loads it and marks it as read. The second
 * test works on the shared store of the opened post, so its steps build on each other and the
 * subscription is stopped at the end.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { NewsPostSchema } from "@proto/ulmera/v1/domain/news_pb";
import { expect, test, vi } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { TestClient } from "@/shell/testing/test-client";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { closeNewsPost, openNewsPost, openNewsPostId, readOpenedNews } from "./open-news";
import { sortNews } from "./sorted-news";

const post = (fields: MessageInitShape<typeof NewsPostSchema>) =>
  create(NewsPostSchema, { id: uuidFromString(randomUuid()), ...fields });

test("pinned posts come first, then the newest by when they were published or else made", () => {
  // The pinned post leads despite the lowest time. Of the others, 8 comes before 5, as the
  // publishing time counts over the 9 of the creation. The post without an id is dropped, though
  // it is pinned.
  const old = post({ pinned: true, createdAtMs: 1n });
  const made = post({ createdAtMs: 8n });
  const published = post({ createdAtMs: 9n, publishedAtMs: 5n });
  const withoutId = create(NewsPostSchema, { pinned: true });
  expect(sortNews([published, withoutId, made, old])).toEqual([old, made, published]);
});

test("an opened post is fetched and marked as read; one that is gone closes again", async () => {
  const client = new TestClient();
  const stop = readOpenedNews(client.asClient());
  // Fills the table as part of the fetch, because the reader looks there afterwards and would
  // close the post otherwise.
  client.news.get.mockImplementationOnce(async (id) =>
    client.world.tables.news.setKey(id, post({})),
  );
  openNewsPost("there");
  await vi.waitFor(() => expect(client.news.open.mock.calls).toEqual([["there"]]));
  expect(openNewsPostId.get()).toBe("there");
  closeNewsPost();
  openNewsPost("there");
  await vi.waitFor(() => expect(client.news.open).toHaveBeenCalledTimes(2));

  client.news.get.mockRejectedValueOnce(new UlmeraError(StatusCode.NotFound, ""));
  openNewsPost("gone");
  await vi.waitFor(() => expect(openNewsPostId.get()).toBeNull());
  expect(client.news.open).toHaveBeenCalledTimes(2);
  stop();
});
