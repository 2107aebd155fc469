/*
 * Drives `DraftWriter` and `saveLeftTexts` on a fake clock against a stub client, to pin down when
 * typed text becomes a draft on the service and when it stays in `writtenTexts`. Both stub calls
 * log into `saved`, so drafts and clears show up there in order, a clear as an empty string.
 * `kept` reads the local side, where undefined means the text was let go.
 */
import { create } from "@bufbuild/protobuf";
import { type Chat, ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import type { FormattedText } from "@proto/ulmera/v1/domain/timeline_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { UlmeraClient } from "@/client/current-client";
import { WrittenTexts } from "@/client/drafts/written-texts";
import { TableStore } from "@/lib/store/table-store";
import { ValueStore } from "@/lib/store/value-store";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { formattedText } from "@/text/formatted-text";
import { SyncPhase } from "@/wire/phases";
import { DraftWriter } from "./draft-writer";
import { saveLeftTexts } from "./left-texts";
import { placeOf } from "./places";

const timelineId = randomUuid();
const chatPlace = { timelineId, canDraft: true };
/**
 * Its key ends in `:7`, while the chat's ends in a bare colon, so both keep separate texts under
 * one timeline.
 */
const thread = { timelineId, threadRootMsgId: 7n, canDraft: false };

let writtenTexts: WrittenTexts;
/** What the service was asked for, and whether that reached the disk. */
let saved: string[];
let isSafe: boolean;
let client: UlmeraClient;
let syncPhase: ValueStore<SyncPhase>;

beforeEach(() => {
  vi.useFakeTimers();
  [saved, isSafe, writtenTexts] = [[], true, new WrittenTexts()];
  syncPhase = new ValueStore<SyncPhase>(SyncPhase.Idle);
  // `isSafe` is read on each call, so a test can make saving fail midway.
  const save = async (text: string) => {
    saved.push(text);
    return isSafe;
  };
  // The only known chat: `saveLeftTexts` skips timelines that aren't in this table.
  const chats = new TableStore<Chat>([
    ["chat", create(ChatSchema, { timelineId: uuidFromString(timelineId) })],
  ]);
  client = {
    writtenTexts,
    stores: { syncPhase, chats },
    timeline: {
      setDraft: (_: string, { text }: FormattedText) => save(text),
      clearDraft: () => save(""),
    },
  } as unknown as UlmeraClient;
});
afterEach(() => vi.useRealTimers());

/**
 * The async variant also lets promises settle between timers, which the saves need; even `pass(0)`
 * does that.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const kept = (place: typeof chatPlace | typeof thread) => writtenTexts.get(placeOf(place))?.text;

test("a text is here at once and a draft when its writer pauses", async () => {
  const writer = new DraftWriter(client);
  for (const text of ["h", "hi", "hi!"]) {
    writer.changed(formattedText(text), chatPlace);
    expect(kept(chatPlace)).toBe(text);
    // Each change restarts the wait. The last one comes at 1000 ms, nothing is saved by 1500, and
    // "hi!" alone is saved by 1600.
    await pass(500);
  }
  expect(saved).toEqual([]);
  await pass(100);
  expect([saved, kept(chatPlace)]).toEqual([["hi!"], undefined]);
});

test("who leaves or deletes everything doesn't wait", async () => {
  const writer = new DraftWriter(client);
  writer.changed(formattedText("half a"), chatPlace);
  writer.leave();
  // Blank text clears the draft instead of saving the whitespace, hence the empty string in
  // `saved`.
  writer.changed(formattedText(" \n"), chatPlace);
  await pass(5000);
  expect([saved, kept(chatPlace)]).toEqual([["half a", ""], undefined]);
});

test("what can't be saved stays here, and so does the text of a thread", async () => {
  const writer = new DraftWriter(client);
  isSafe = false;
  writer.changed(formattedText("offline"), chatPlace);
  await pass(600);
  writer.changed(formattedText("an answer"), thread);
  await pass(600);
  expect([saved, kept(chatPlace), kept(thread)]).toEqual([["offline"], "offline", "an answer"]);
  // Emptying a thread's text drops it locally without asking the service, so the count stays at 1.
  writer.changed(formattedText(""), thread);
  await pass(0);
  expect([saved.length, kept(thread)]).toEqual([1, undefined]);
});

test("a sent text is a draft until the message is stored, but for who writes on", async () => {
  const writer = new DraftWriter(client);
  const stored = () => new Promise<boolean>((resolve) => setTimeout(resolve, 1000, true));
  writer.changed(formattedText("hi"), chatPlace);
  await pass(600);
  void writer.sent(chatPlace, stored());
  await pass(999);
  // The input is empty, and the next page would find the draft.
  expect([saved, kept(chatPlace)]).toEqual([["hi"], ""]);
  await pass(1);
  expect([saved, kept(chatPlace)]).toEqual([["hi", ""], undefined]);

  void writer.sent(chatPlace, stored());
  // Typing before the message is stored calls off the clearing, which would wipe the newer text:
  // no second empty string follows.
  writer.changed(formattedText("more"), chatPlace);
  await pass(2000);
  expect(saved).toEqual(["hi", "", "more"]);
});

test("what an earlier page left becomes a draft once the service can be reached", async () => {
  const other = { timelineId: randomUuid(), canDraft: true };
  for (const place of [chatPlace, thread, other]) {
    writtenTexts.set(placeOf(place), formattedText("left"));
  }
  const stop = saveLeftTexts(client);
  await writtenTexts.open();
  expect(saved).toEqual([]);
  // The texts were read when the store opened, but saving waits for this phase.
  syncPhase.set(SyncPhase.Live);
  await pass(0);
  // Neither a thread nor the chat of a call has drafts.
  expect([saved, kept(chatPlace), kept(thread), kept(other)]).toEqual([
    ["left"],
    undefined,
    "left",
    "left",
  ]);
  // The save has already ended both listeners, so this call finds none left.
  stop();
});
