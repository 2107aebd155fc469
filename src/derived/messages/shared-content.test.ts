/*
 * Checks the paging that shared content and thread lists have in common: when a reload is skipped,
 * what a failed page leaves behind, and which answer counts when two overlap. Each test sets what
 * the client's mocks answer, starts loads that return nothing to wait for, lets them settle and
 * then reads the stores.
 */
import { create } from "@bufbuild/protobuf";
import { MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import {
  ListThreadsResponseSchema,
  SearchMessagesResponseSchema,
} from "@proto/ulmera/v1/rpc/timeline_pb";
import { beforeEach, expect, test, vi } from "vitest";
import { TestClient } from "@/shell/testing/test-client";
import {
  loadMoreSharedContent,
  reloadSharedContent,
  sharedContentKey,
  sharedContentStore,
} from "./shared-content";
import { loadMoreThreads, reloadThreadList, threadListStore } from "./thread-list";

const timelineId = "t";
/**
 * A timeout fires after the promise callbacks that are already due, so answers that are ready have
 * reached the store by then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));
let client: TestClient;

/** The messages of an answer, and whether there are more. */
const found = (ids: readonly number[], hasMore = false) =>
  create(SearchMessagesResponseSchema, {
    messages: ids.map((id) => create(MessageSchema, { msgId: BigInt(id) })),
    page: { nextCursor: hasMore ? new Uint8Array([1]) : undefined },
  });
const files = () => sharedContentStore.get(sharedContentKey(timelineId, "files"));
const shown = () => files()?.rows.map(({ msgId }) => Number(msgId));
const touch = (revision: number) => client.stores.timelineRevisions.setKey(timelineId, revision);

// Both stores belong to their modules and outlive a test, so what one test loaded would otherwise
// count as known in the next.
beforeEach(() => {
  sharedContentStore.clear();
  threadListStore.clear();
  client = new TestClient();
  vi.spyOn(console, "error").mockImplementation(() => {});
});

test("a tab is loaded again only when something changed in its timeline", async () => {
  const { search } = client.timeline;
  search.mockResolvedValue(found([9, 8], true));
  const reload = async () => {
    reloadSharedContent(timelineId, "files");
    await settle();
    return search.mock.calls.length;
  };
  // Nobody knows whether an untouched timeline has changed.
  expect([await reload(), await reload()]).toEqual([1, 2]);
  // The list was loaded without a revision, so 5 is news and causes the third search. That load
  // remembers 5, and the fourth reload finds nothing new.
  touch(5);
  expect([await reload(), await reload()]).toEqual([3, 3]);

  search.mockResolvedValue(found([7]));
  loadMoreSharedContent(timelineId, "files");
  // Not while a page is on its way.
  loadMoreSharedContent(timelineId, "files");
  // The reload is dropped because a page is still loading. That page keeps the 5 of the first one
  // although the timeline is at 6 now.
  touch(6);
  reloadSharedContent(timelineId, "files");
  await settle();
  expect([shown(), files()?.cursor, files()?.revision]).toEqual([[9, 8, 7], null, 5]);
  // As 5 isn't 6, this reload does search, the fifth time in all, and its answer replaces the
  // three rows instead of joining them.
  search.mockResolvedValue(found([10, 9]));
  expect(await reload()).toBe(5);
  expect(shown()).toEqual([10, 9]);
});

test("after a failed page content can be asked for on, threads only from the start", async () => {
  const more = { page: { nextCursor: new Uint8Array([1]) } };
  client.timeline.search.mockResolvedValueOnce(found([9], true)).mockRejectedValueOnce("no line");
  client.timeline.listThreads
    .mockResolvedValueOnce(create(ListThreadsResponseSchema, more))
    .mockRejectedValueOnce("no line");
  reloadSharedContent(timelineId, "files");
  reloadThreadList(timelineId);
  await settle();
  loadMoreSharedContent(timelineId, "files");
  loadMoreThreads(timelineId);
  await settle();
  // Both lists had the same cursor before the failure. Content keeps it and can repeat the page;
  // threads lose it, so asking for more does nothing until they are reloaded.
  expect(files()).toMatchObject({ loading: false, cursor: new Uint8Array([1]) });
  expect(threadListStore.get(timelineId)).toMatchObject({ loading: false, cursor: null });
});

test("an answer that comes after the user has gone is nobody's", async () => {
  // The promise runs its callback at once, so `answer` already settles the first search when the
  // reload begins.
  let answer = (_: unknown) => {};
  client.timeline.search.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  reloadSharedContent(timelineId, "files");
  sharedContentStore.clear();
  client.timeline.search.mockResolvedValue(found([2]));
  reloadSharedContent(timelineId, "files");
  await settle();
  // The first request's answer comes last. A second request has begun for the same key since, so
  // message 1 must not replace message 2.
  answer(found([1]));
  await settle();
  expect(shown()).toEqual([2]);
});
