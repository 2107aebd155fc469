/*
 * Drives `SendQueue` instances with a faked clock, a faked service and an in-memory disk, and
 * checks what arrives, in which order, and what stays behind. The queues of a test share the
 * `send` mock, so `arrived` is one list across tabs and reloads; a second queue plays another tab
 * or the page after a reload. Trouble is scripted through `failures`, which is used up one entry
 * at a time, and `pass` then moves time on, since nothing is sent before promises and timers run.
 * `beforeEach` replaces this state, and `afterEach` stops the queues before real time returns.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { FileRefSchema } from "@proto/ulmera/v1/domain/media_pb";
import {
  type SendMessageRequest,
  SendMessageRequestSchema,
} from "@proto/ulmera/v1/rpc/timeline_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { coreLogger, LogLevel } from "@/wire/core-logger";
import { PendingState } from "@/wire/phases";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { MemoryStorage } from "../cache/storage";
import type { UploadAttachment } from "./attachment-uploads";
import { createOutboxStore, type OutboxStore } from "./outbox-store";
import type { PreparedMedia } from "./pending-message";
import { SendQueue } from "./send-queue";

const chat = randomUuid();
const request = (text: string) => create(SendMessageRequestSchema, { text: { text } });
/**
 * The name doubles as the content, so its length is the size of the blob: `file("large")` has 5
 * bytes. Tests with a size limit count on that.
 */
const file = (name: string, blob = new Blob([name])): PreparedMedia => ({
  blob,
  fileName: name,
  mime: "text/plain",
  kind: "file",
});
const domain = (detail: MessageInitShape<typeof DomainErrorSchema>["detail"]) =>
  create(DomainErrorSchema, { detail });
const floodWait = new UlmeraError(
  StatusCode.ResourceExhausted,
  "too fast",
  domain({
    case: "timeline",
    value: { kind: { case: "floodWait", value: { retryAfterSeconds: 30 } } },
  }),
);
const ofChat = (kind: "permissionDenied" | "banned" | "notParticipant") =>
  new UlmeraError(
    StatusCode.PermissionDenied,
    kind,
    domain({ case: "chat", value: { kind: { case: kind, value: {} } } }),
  );
const refusal = ofChat("permissionDenied");
const lineLost = new UlmeraError(StatusCode.Unavailable, "connection lost");

/** What the service got, in its order. */
let arrived: string[];
/** How the next tries end; the service takes what is tried after them. */
let failures: unknown[];
let storage: MemoryStorage;
let queues: SendQueue[];

/**
 * An `undefined` entry and an empty list both mean success. `failures` is read at the time of the
 * call, so a test may assign a new list after its queue was opened.
 */
const send = vi.fn(async ({ text }: SendMessageRequest) => {
  const failure = failures.shift();
  if (failure) throw failure;
  arrived.push(text?.text ?? "");
});
/**
 * Every queue is noted for `afterEach`; one built without this helper would keep its timers beyond
 * its test.
 */
const openQueue = (upload?: UploadAttachment) => {
  const queue = new SendQueue({ send, upload });
  queues.push(queue);
  return queue;
};
/**
 * Each call makes a new store over the same tables, so a test can look at, or restore from, what
 * another queue has written.
 */
const outbox = () => createOutboxStore(storage.table("outbox"), storage.blobTable("outboxBlobs"));
/**
 * `pass(0)` moves no time, but lets promise callbacks and timers that are already due run.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const stateOf = (queue: SendQueue, randomId: string) => queue.pending.get(randomId)?.state;

beforeEach(() => {
  vi.useFakeTimers();
  coreLogger.setLevel(LogLevel.Off);
  [arrived, failures, queues, storage] = [[], [], [], new MemoryStorage()];
  // Forgets the counted calls but keeps the implementation, which the next test needs.
  send.mockClear();
});
afterEach(() => {
  // Has to come before `useRealTimers`: `stop` clears the pause and flood timers, and they belong
  // to the fake clock.
  for (const queue of queues) queue.stop();
  coreLogger.setLevel(LogLevel.Warn);
  vi.useRealTimers();
});

test("messages go out one by one, and a refused one lets the next pass", async () => {
  const queue = openQueue();
  // "a" takes the `undefined` and arrives, "b" takes the refusal, and "c" finds the list empty and
  // arrives.
  failures = [undefined, refusal];
  const ids = ["a", "b", "c"].map((text) => queue.enqueue(chat, request(text)));
  expect(queue.byTimeline(chat).map(({ randomId }) => randomId)).toEqual(ids);
  expect(send).toHaveBeenCalledTimes(0);
  await pass(0);
  expect(arrived).toEqual(["a", "c"]);
  expect(queue.byTimeline(chat)).toMatchObject([{ state: PendingState.Rejected, error: refusal }]);
  queue.retry(ids[1] as string);
  await pass(0);
  expect(arrived).toEqual(["a", "c", "b"]);
  // A timeline without messages must lose its row, not keep an empty list.
  expect(queue.pendingIdsByTimeline.size).toBe(0);
});

test.each([
  ["a lost line", lineLost],
  ["an old token", new UlmeraError(StatusCode.Unauthenticated, "expired")],
  ["trouble of the file store", new Error("part upload failed: 503")],
])("%s is waited out, however long it takes", async (_, error) => {
  const queue = openQueue();
  failures = Array(40).fill(error);
  queue.enqueue(chat, request("a"));
  // The tries come at 0, 800, 2400 and 5600 ms. One millisecond before the fourth, there have been
  // three.
  await pass(800 + 1600 + 3200 - 1);
  expect(send).toHaveBeenCalledTimes(3);
  // The forty waits add up to 549,800 ms: 24,800 for the first five, which double from 800 to
  // 12,800, and 35 times the longest, 15,000.
  await pass(600_000);
  expect(arrived).toEqual(["a"]);
});

test("a message that fails for no known reason holds up the others for a while only", async () => {
  const queue = openQueue();
  failures = Array(10).fill(new Error("can't be encoded"));
  const hopeless = queue.enqueue(chat, request("a"));
  queue.enqueue(chat, request("b"));
  // Nine tries fit in here, the last at 69,800 ms. The tenth comes at 84,800 ms, within the next
  // `pass`; it uses up the last failure and gets the message rejected, so "b" goes through.
  await pass(80_000);
  expect([stateOf(queue, hopeless), arrived]).toEqual([PendingState.Pending, []]);
  await pass(5000);
  expect([stateOf(queue, hopeless), arrived]).toEqual([PendingState.Rejected, ["b"]]);
});

test("nothing cuts a flood wait short", async () => {
  const queue = openQueue();
  failures = [floodWait];
  queue.enqueue(chat, request("a"));
  await pass(1000);
  queue.enqueue(chat, request("b"));
  // `kick` ends an ordinary pause, but `drain` returns at once while the flood timer is set. The
  // new message above meets the same check.
  queue.kick();
  // With the 1000 ms before, this is 29,999 ms, one short of the 30 seconds that the service asked
  // for.
  await pass(28_999);
  expect(send).toHaveBeenCalledTimes(1);
  await pass(1);
  expect(arrived).toEqual(["a", "b"]);
});

test("a message that came back over the stream is sent, whatever its call says", async () => {
  const queue = openQueue();
  const randomId = queue.enqueue(chat, request("a"));
  send.mockImplementationOnce(async () => {
    // The echo drops the message while its call is still open. The refusal that follows finds
    // nothing pending, so nobody is shown a rejected message and the queue goes on to "b".
    queue.confirm(randomId);
    // An echo of a message that this queue never had must change nothing.
    queue.confirm(randomUuid());
    throw refusal;
  });
  queue.enqueue(chat, request("b"));
  await pass(0);
  expect([arrived, queue.pending.size]).toEqual([["b"], 0]);
});

test("a reload sends what wasn't sent, in its order, and nothing else", async () => {
  failures = [lineLost];
  const before = openQueue();
  before.enqueue(chat, request("written before the cache was open"));
  before.attachOutbox(outbox());
  for (const text of ["b", "c", "d"]) before.enqueue(chat, request(text));
  await pass(0);
  before.stop();
  // Longer than any pause, so a timer that outlived `stop` would show up as an arrival.
  await pass(60_000);
  expect(arrived).toEqual([]);

  const after = openQueue();
  after.attachOutbox(outbox());
  await after.restore();
  await pass(0);
  expect(arrived).toEqual(["written before the cache was open", "b", "c", "d"]);
  expect(await outbox().loadAll()).toEqual([]);
});

test("a refused message is there after a reload, unless the user is no longer in its chat", async () => {
  const chatGone = new UlmeraError(
    StatusCode.NotFound,
    "timeline",
    domain({ case: "notFound", value: {} }),
  );
  // One for each of the four messages, in order. Only the first leaves the user in the chat, so
  // only "a" may stay on the disk.
  failures = [refusal, chatGone, ofChat("banned"), ofChat("notParticipant")];
  const queue = openQueue();
  queue.attachOutbox(outbox());
  for (const text of ["a", "b", "c", "d"]) queue.enqueue(chat, request(text));
  await pass(0);
  expect(queue.byTimeline(chat)).toHaveLength(4);
  const stored = await outbox().loadAll();
  expect(stored.map(({ message }) => message.request.text?.text)).toEqual(["a"]);

  // Nor does it post itself when the user is back and another tab takes over.
  const sender = openQueue();
  // `follow` makes "a" wait again and hands it over. The other three stay rejected, and so are
  // never among those waiting to go.
  queue.follow(sender);
  await pass(0);
  expect(arrived).toEqual(["a"]);
});

/** An outbox on a disk that takes its time. */
const slowOutbox = (): OutboxStore => {
  const store = outbox();
  const takeTime = () => new Promise((resolve) => setTimeout(resolve, 1000));
  return {
    ...store,
    put: (...message) => takeTime().then(() => store.put(...message)),
    // Reads first and waits afterwards: the answer is a second old when it comes, and lacks what
    // happened in between.
    async loadAll() {
      const stored = await store.loadAll();
      await takeTime();
      return stored;
    },
  };
};

test("a message delivered before it was stored isn't stored any more", async () => {
  const queue = openQueue();
  queue.attachOutbox(slowOutbox());
  queue.enqueue(chat, request("a"));
  // The message is sent at once, while its `put` takes a second. The rest of the time lets a late
  // write show up in the outbox.
  await pass(3000);
  expect([arrived, await outbox().loadAll()]).toEqual([["a"], []]);
});

test("a message delivered or discarded while the outbox is read isn't sent again", async () => {
  failures = [lineLost];
  const before = openQueue();
  before.attachOutbox(outbox());
  const [, discarded] = ["a", "b"].map((text) => before.enqueue(chat, request(text)));
  await pass(0);
  before.stop();

  const queue = openQueue();
  queue.attachOutbox(slowOutbox());
  const first = queue.restore();
  await pass(500);
  // The first read began 500 ms ago and still lists this message, so its answer must not bring it
  // back.
  queue.discard(discarded as string);
  // This read still finds "a", which the first one gets sent at 1000 ms. Its answer comes at 1500
  // ms and must not send "a" again.
  const second = queue.restore();
  await pass(1000);
  await Promise.all([first, second]);
  await pass(0);
  expect(arrived).toEqual(["a"]);
});

test("another tab that sends gets everything but what the user cancelled", async () => {
  const [sender, queue] = [openQueue(), openQueue()];
  failures = [refusal];
  queue.enqueue(chat, request("refused, and not stored"));
  await pass(0);
  queue.follow(sender);
  await pass(0);
  queue.attachOutbox(slowOutbox());
  const cancelled = queue.enqueue(chat, request("cancelled at once"));
  queue.enqueue(chat, request("b"));
  await pass(500);
  // The handover is still waiting for the message to be written. Afterwards it looks the message
  // up again, finds it gone and goes on with "b".
  queue.discard(cancelled);
  await pass(3000);
  expect([arrived, queue.pending.size]).toEqual([["refused, and not stored", "b"], 0]);
});

test.each([
  ["lost line", lineLost],
  ["flood wait", floodWait],
  ["refusal", refusal],
  ["call without an answer", null],
])("a %s doesn't hold up a message that another tab sends now", async (_, error) => {
  const [sender, queue] = [openQueue(), openQueue()];
  send.mockImplementationOnce(async () => {
    // The roles change in the middle of the call. `follow` ends the wait for it, so neither its
    // error nor its silence delays the handover, and the other tab's own call delivers "a".
    queue.follow(sender);
    if (error === null) await new Promise(() => {});
    throw error;
  });
  queue.enqueue(chat, request("a"));
  await pass(0);
  expect([arrived, queue.pending.size]).toEqual([["a"], 0]);
});

test("messages of one moment keep their order, in whatever order they were stored", async () => {
  // The message written first gets the larger id. A load in the order of ids therefore gives them
  // the wrong way round, and as the clock stands still, only the place given at `enqueue` can put
  // them right.
  const [second, first] = [randomUuid(), randomUuid()].sort() as [string, string];
  failures = [lineLost];
  const before = openQueue();
  before.attachOutbox(outbox());
  for (const [id, text] of [
    [first, "first"],
    [second, "second"],
  ] as const) {
    before.enqueue(chat, { ...request(text), randomId: uuidFromString(id) });
  }
  await pass(0);
  before.stop();

  const after = openQueue();
  const store = outbox();
  const byId = async () =>
    (await store.loadAll()).sort((a, b) => (a.message.randomId < b.message.randomId ? -1 : 1));
  after.attachOutbox({ ...store, loadAll: byId });
  await after.restore();
  await pass(0);
  expect(arrived).toEqual(["first", "second"]);
});

test.each([
  ["which the last tab to send still gives", true, ["film", "what do you think?"]],
  ["but not for ever: that tab may be gone", false, ["what do you think?"]],
])("a message from the disk waits for a film too large to lie there, %s", async (_, gives, all) => {
  const [before, after] = [
    openQueue(() => new Promise(() => {})),
    openQueue(async () => uploaded("x")),
  ];
  // The film has 5 bytes and isn't stored, while the text behind it is.
  const small = { maxBlobBytes: 3 };
  before.attachOutbox(
    createOutboxStore(storage.table("outbox"), storage.blobTable("outboxBlobs"), small),
  );
  before.enqueueWithMedia(chat, request("film"), [file("large")]);
  before.enqueue(chat, request("what do you think?"));
  await pass(0);
  after.attachOutbox(outbox());
  await after.restore();
  await pass(1000);
  expect(arrived).toEqual([]);
  if (gives) before.follow(after);
  else before.stop();
  // Together with the 1000 ms above, this reaches the 2000 ms for which a message waits for an
  // older one. A film that is handed over needs no further time.
  await pass(gives ? 0 : 1000);
  expect(arrived).toEqual(all);
});

/**
 * Only "x" and "y" have an id. `ids` is declared further down, which works because this runs only
 * inside tests.
 */
const uploaded = (name: string) =>
  create(FileRefSchema, {
    fileId: uuidFromString(ids[name] as string),
    accessToken: Uint8Array.of(1),
  });
const ids: Record<string, string> = { x: randomUuid(), y: randomUuid() };

test("files go up in turn, each of them once, also over a reload", async () => {
  const upload = vi.fn(
    async ({ fileName }: PreparedMedia, onProgress: (a: number, b: number) => void) => {
      onProgress(1, 2);
      // The failure is kept for "y", so "x" is already with the service when the line is lost.
      if (fileName === "y" && failures.length > 0) throw failures.shift();
      return uploaded(fileName);
    },
  );
  const before = openQueue(upload);
  before.attachOutbox(outbox());
  failures = [lineLost];
  const randomId = before.enqueueWithMedia(chat, request("two"), [file("x"), file("y")]);
  await pass(0);
  expect(before.pending.get(randomId)?.attachments).toMatchObject([
    { name: "x", fileId: ids.x, progress: 1 },
    { name: "y", progress: 0.5 },
  ]);
  before.stop();

  const after = openQueue(upload);
  after.attachOutbox(outbox());
  await after.restore();
  await pass(0);
  // "x" went up before the reload and isn't sent up again; only "y" has a second try.
  expect(upload.mock.calls.map(([{ fileName }]) => fileName)).toEqual(["x", "y", "y"]);
  expect(send.mock.lastCall?.[0].files).toEqual([uploaded("x"), uploaded("y")]);
  expect(await storage.blobTable("outboxBlobs").getAll()).toEqual({});
});

test("a cancelled upload lets the next message pass", async () => {
  // A part on its way can't be stopped.
  const upload: UploadAttachment = ({ fileName }) =>
    new Promise((resolve) => fileName === "y" && resolve(uploaded("y")));
  const queue = openQueue(upload);
  const cancelled = queue.enqueueWithMedia(chat, request("never"), [file("x")]);
  queue.enqueueWithMedia(chat, request("b"), [file("y")]);
  await pass(0);
  // No `kick` follows: dropping the message has to be enough to set the queue going.
  queue.cancelMedia(cancelled);
  await pass(0);
  expect([arrived, queue.pending.size]).toEqual([["b"], 0]);
});

test("files on their way hold up only what follows in their timeline", async () => {
  const finish: (() => void)[] = [];
  const upload: UploadAttachment = ({ fileName }) =>
    new Promise((resolve, reject) => {
      if (failures.length > 0) reject(failures.shift());
      else finish.push(() => resolve(uploaded(fileName)));
    });
  const [queue, other] = [openQueue(upload), randomUuid()];
  failures = [lineLost];
  for (const text of ["film 1", "film 2", "film 3", "film 4"]) {
    queue.enqueueWithMedia(chat, request(text), [file("x")]);
  }
  queue.enqueue(chat, request("what do you think?"));
  queue.enqueueWithMedia(other, request("photo"), [file("y")]);
  queue.enqueue(other, request("hello"));
  queue.enqueue(randomUuid(), request("elsewhere"));
  await pass(800);
  // Five messages have a file, but only four uploads run; the fifth begins once another has ended.
  // "hello" waits behind the photo of its own timeline.
  expect([finish.length, arrived]).toEqual([4, ["elsewhere"]]);
  while (finish.length > 0) {
    finish.shift()?.();
    await pass(0);
  }
  expect(arrived).toEqual([
    ...["elsewhere", "photo", "hello"],
    ...["film 1", "film 2", "film 3", "film 4", "what do you think?"],
  ]);
});

test("a file that was deleted from the disk is no lost line", async () => {
  const gone = new Blob(["x"]);
  // Stands for a file whose content can't be read any more. Both uploads fail with the same error,
  // so only reading the blob tells the two messages apart.
  gone.slice = () => ({ arrayBuffer: () => Promise.reject(new Error("not found")) }) as Blob;
  const queue = openQueue(() => Promise.reject(new Error("part upload failed: network")));
  const [hopeless, hopeful] = [gone, new Blob(["y"])].map((blob) =>
    queue.enqueueWithMedia(chat, request(""), [file("x", blob)]),
  ) as [string, string];
  await pass(0);
  expect([stateOf(queue, hopeless), stateOf(queue, hopeful)]).toEqual([
    PendingState.Rejected,
    PendingState.Pending,
  ]);
});

test("a file too large to be stored is sent, and until then the page knows what it would lose", async () => {
  const large = file("x", new Blob([new Uint8Array(11)]));
  const store = createOutboxStore(storage.table("outbox"), storage.blobTable("outboxBlobs"), {
    maxBlobBytes: 10,
  });
  const queue = openQueue(async () => uploaded("x"));
  queue.attachOutbox(store);
  // The second failure is for "small" again: the new message below starts another try during the
  // pause. Both go out when that pause ends.
  failures = [lineLost, lineLost];
  queue.enqueue(chat, request("small"));
  await pass(0);
  expect(queue.hasUnstored.get()).toBe(false);
  queue.enqueueWithMedia(chat, request("a"), [large]);
  await pass(0);
  expect(await store.loadAll()).toHaveLength(1);
  expect(queue.hasUnstored.get()).toBe(true);
  await pass(10_000);
  expect(arrived).toEqual(["small", "a"]);
  expect(queue.hasUnstored.get()).toBe(false);
});

test("a file that no disk has stays in its tab until it has arrived, whichever tabs go", async () => {
  const [chooser, first, second] = [
    openQueue(),
    openQueue(() => new Promise(() => {})),
    openQueue(async () => uploaded("x")),
  ];
  let sender = first;
  // The chooser keeps this one object while the tab behind it changes, so it isn't told that the
  // first tab has gone.
  chooser.follow({ adopt: (...to) => sender.adopt(...to), fateOf: (id) => sender.fateOf(id) });
  const cancelled = chooser.enqueueWithMedia(chat, request("wrong film"), [file("y")]);
  chooser.enqueueWithMedia(chat, request("film"), [file("x")]);
  chooser.enqueue(chat, request("what do you think?"));
  await pass(0);
  first.cancelMedia(cancelled);
  first.stop();
  sender = second;
  expect([arrived, chooser.pending.size, chooser.hasUnstored.get()]).toEqual([[], 0, false]);
  // The first tab's answer, "waits", comes only after 20 seconds. The next question reaches the
  // second tab, which doesn't know the film, so the chooser takes it back and hands it over anew.
  await pass(20_000);
  expect(arrived).toEqual(["film", "what do you think?"]);
  // Leading takes back whatever is still lent; a film kept after its arrival would go out a second
  // time here.
  chooser.lead();
  await pass(0);
  expect(arrived).toHaveLength(2);
});
