import type { GetUserStateResponse } from "@proto/ulmera/v1/events/service_pb";
import { uuidToString } from "@/schema/ids";
import { coreLog } from "@/wire/core-logger";
import { chatStream, type StreamRef, USER_STREAM } from "@/wire/ids";
import { forgetMembersCount } from "../world/appliers/member-counts";
import type { StateNeed, World } from "../world/world";
import type { ChatStreams } from "./chat-streams";
import type { SyncContext } from "./context";
import type { CursorStore } from "./cursor-stores";
import { applyUserState } from "./state-answers";

/**
 * What was loaded of a chat or timeline some time ago, and has changed since without a word. It is
 * asked for again when the chat is opened.
 */
function forgetLoaded(world: World, { kind, id }: StreamRef): void {
  const { tables } = world;
  if (kind === "chat") {
    tables.chatRoles.delKey(id);
    tables.listedEvents.delKey(id);
    forgetMembersCount(world, id);
  }
  if (kind !== "timeline") return;
  tables.windows.delKey(id);
  tables.othersRead.delKey(id);
  // The state names the last message, unless all are deleted.
  tables.lastMessages.delKey(id);
}

/** Brings the user's state into the world, and keeps the places where its streams go on. */
export class Bootstrap {
  readonly #context: SyncContext;
  readonly #streams: ChatStreams;
  readonly #storage: CursorStore;

  constructor(context: SyncContext, streams: ChatStreams, storage: CursorStore) {
    this.#context = context;
    this.#streams = streams;
    this.#storage = storage;
  }

  get isNeeded(): boolean {
    return this.#need.get() !== null;
  }

  require(need: StateNeed): void {
    if (this.#need.get() !== "anew") this.#need.set(need);
  }

  get #need() {
    return this.#context.world.stateNeed;
  }

  /** Goes on from the stored places, if there are any. */
  async loadPlaces(): Promise<void> {
    const { book } = this.#context;
    try {
      book.load(await this.#storage.load());
    } catch (error) {
      coreLog.warn("cursors can't be read, starting anew", error);
      book.load(new Map());
    }
    if (!book.hasPlace(USER_STREAM)) this.require("anew");
    else if (!this.isNeeded) this.#followKnown();
  }

  /**
   * This tab has copied the world of the last master, whose streams needed no state to go on: neither do
   * this one's. A chat that it was about to open has no place yet.
   */
  #followKnown(): void {
    const { book, world } = this.#context;
    const { chats, timelines } = world.tables;
    book.followKnown();
    for (const [id, { lastMsgId }] of timelines.entries()) world.countedUpTo.set(id, lastMsgId);
    const isWhole = [...chats.keys()].every((id) => book.hasPlace(chatStream(id)));
    if (!isWhole) this.require("on top");
  }

  /** Nothing of the world is given up before the answer is there. */
  async run(): Promise<void> {
    const { telemetry, world, book, sync, answerOf } = this.#context;
    const need = this.#need.get();
    if (need === null) return;
    const name = need === "anew" ? "sync.bootstrap" : "sync.bootstrapWorldKeepCursors";
    const knownChats = [...world.tables.chats.keys()];
    await telemetry.run(name, async (operation) => {
      const state = await answerOf(sync.getUserState({}, operation.options()));
      if (need === "anew") {
        world.reset();
        book.beginAnew(state.cursors);
      } else {
        this.#dropUnnamed(knownChats, state);
        for (const stream of book.goOn(state.cursors)) forgetLoaded(world, stream);
      }
      this.#streams.forgetOpenings();
      applyUserState(world, state);
      for (const { kind, id } of book.desired.values()) {
        if (kind !== "timeline") continue;
        world.touchTimeline(id);
        world.touchPins(id);
      }
      if (this.#need.get() === need) this.#need.set(null);
      await this.savePlaces();
    });
  }

  /**
   * The state names every chat of the user. A late answer may have brought one back that was deleted,
   * and no event would ever take it away again.
   */
  #dropUnnamed(chatIds: readonly string[], { bundle }: GetUserStateResponse): void {
    const named = new Set(bundle?.chats.map(({ id }) => uuidToString(id)));
    for (const chatId of chatIds) if (!named.has(chatId)) this.#streams.dropChat(chatId);
  }

  /** Places that can't be stored cost only a longer catch-up at the next start. */
  async savePlaces(): Promise<void> {
    const { telemetry, book } = this.#context;
    const changed = book.takeChanges();
    try {
      await telemetry.run("sync.persistCursors", () => this.#storage.save(book.cursors, changed));
    } catch (error) {
      coreLog.warn("cursors not saved", error);
    }
  }

  async clear(): Promise<void> {
    this.#context.book.clear();
    await this.#storage.clear();
  }
}
