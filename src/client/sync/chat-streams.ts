import type { GetChatStateResponse } from "@proto/ulmera/v1/events/service_pb";
import { SingleFlight } from "@/lib/single-flight";
import { uuidFromString, uuidToString } from "@/schema/ids";
import type { OperationHandle } from "@/telemetry/operations";
import {
  chatStream,
  type StreamRef,
  streamKeyString,
  timelineStream,
  toStreamKey,
} from "@/wire/ids";
import type { SyncContext } from "./context";
import { applyChatState, applyTimelineState, dropEndedInvites } from "./state-answers";

/** Opens and closes the streams of chats and timelines, each with the state that it goes on from. */
export class ChatStreams {
  readonly #context: SyncContext;
  readonly #openings = new SingleFlight<void>();

  constructor(context: SyncContext) {
    this.#context = context;
  }

  /**
   * What is under way may have asked before the world changed as a whole: who opens something from now
   * on asks anew.
   */
  forgetOpenings(): void {
    this.#openings.forget();
  }

  /** Fetches what is missing of a chat, and follows it and its timeline. */
  async openChat(chatId: string): Promise<void> {
    const { world, telemetry, book, caughtUp } = this.#context;
    const stream = chatStream(chatId);
    // The answer to joining a chat overtakes the events of having left it, which would close it again.
    if (!book.follows(stream)) await caughtUp();
    const { chats, chatRoles } = world.tables;
    return this.#openings.run(streamKeyString(stream), () =>
      telemetry.run("sync.openChat", async (operation) => {
        if (chats.has(chatId) && !chatRoles.has(chatId)) {
          const members = chatStream(this.#keeperOfMembers(chatId));
          if (!(await this.fetchChat(chatId, operation, members))) return;
        }
        this.#follow(stream);
        const timelineId = uuidToString(chats.get(chatId)?.timelineId);
        if (timelineId !== null) await this.openTimeline(timelineId);
        // What is written in a chat's call counts as unread in the chat, whether anybody opens it or not.
        for (const id of this.#unfollowedTimelines(chatId)) await this.openTimeline(id);
      }),
    );
  }

  /** The timelines of a chat that the world knows: its own and that of its call. */
  timelinesOf(chatId: string): string[] {
    const { chats, calls } = this.#context.world.tables;
    const chat = chats.get(chatId);
    const call = calls.get(uuidToString(chat?.callId) ?? "");
    return [chat, call].map((owner) => uuidToString(owner?.timelineId)).filter((id) => id !== null);
  }

  /** The line broke before a chat was open that the user had just got into. */
  get isMissingChats(): boolean {
    const { chats } = this.#context.world.tables;
    return [...chats.keys()].some((chatId) => this.#unfollowedTimelines(chatId).length > 0);
  }

  /** Follows a timeline; its state is fetched once. */
  async openTimeline(timelineId: string): Promise<void> {
    const { world, telemetry, book, sync, answerOf } = this.#context;
    const stream = timelineStream(timelineId);
    if (book.follows(stream) && world.tables.othersRead.has(timelineId)) return;
    await this.#openings.run(streamKeyString(stream), () =>
      telemetry.run("sync.openTimeline", async (operation) => {
        const wasFollowed = book.follows(stream);
        const request = { timelineId: uuidFromString(timelineId) };
        const state = await answerOf(sync.getTimelineState(request, operation.options()));
        // The user left the chat meanwhile.
        if (wasFollowed && !book.follows(stream)) return;
        applyTimelineState(world, timelineId, state);
        // A stream that is followed already has a place, and events on their way from there.
        if (book.follows(stream)) return;
        if (!book.hasPlace(stream)) {
          // Nobody knows what has changed in the history since it was loaded.
          world.tables.windows.delKey(timelineId);
          book.adopt(stream, state.cursor);
        }
        world.touchTimeline(timelineId);
        world.touchPins(timelineId);
        this.#follow(stream);
      }),
    );
  }

  /** The chat whose stream tells who comes and goes: a topic has the members of its forum. */
  #keeperOfMembers(chatId: string): string {
    return uuidToString(this.#context.world.tables.chats.get(chatId)?.parentChatId) ?? chatId;
  }

  /**
   * False when the chat was dropped before the answer came. The answer waits for the events of `awaited`
   * that came before it.
   */
  async fetchChat(
    chatId: string,
    operation: OperationHandle,
    awaited = chatStream(chatId),
  ): Promise<boolean> {
    const { world, book, sync, answerOf, caughtUp, line } = this.#context;
    const stream = chatStream(chatId);
    const request = { chatId: uuidFromString(chatId) };
    let state: GetChatStateResponse;
    let hasEvents: boolean;
    let askedOn: object | null;
    // Who came or left before the answer is counted in it, and would be counted again behind it. A line
    // that was opened meanwhile brings them too, from an earlier place.
    do {
      hasEvents = book.hasPlace(awaited);
      askedOn = line();
      state = await answerOf(sync.getChatState(request, operation.options()));
    } while (book.hasPlace(awaited) && line() !== askedOn);
    if (hasEvents) await caughtUp();
    if (!world.tables.chats.has(chatId)) return false;
    const membersStream = streamKeyString(chatStream(this.#keeperOfMembers(chatId)));
    if (book.lost.has(streamKeyString(stream))) dropEndedInvites(world, chatId, state.invites);
    applyChatState(world, chatId, state, book.lastSeq.get(membersStream));
    book.adopt(stream, state.cursor);
    return true;
  }

  /** The user's own chats stay followed; one that they only looked at doesn't. */
  closeChat(chatId: string): void {
    if (!this.#context.world.tables.chats.has(chatId)) this.#unfollow([chatStream(chatId)]);
  }

  /** Stops following a chat that the world still knows, with its timelines. */
  unfollowChat(chatId: string): void {
    this.#unfollow([chatStream(chatId), ...this.timelinesOf(chatId).map(timelineStream)]);
  }

  /** The user is no longer in this chat. */
  dropChat(chatId: string): void {
    this.unfollowChat(chatId);
    this.#context.world.dropChat(chatId);
  }

  /** Lets the service go on from the places in the book. */
  subscribe(streams: readonly StreamRef[]): void {
    const { book, send } = this.#context;
    const places = streams.map((stream) => book.subscriptionOf(stream));
    send({ case: "subscribe", value: { streams: places } });
  }

  #unfollowedTimelines(chatId: string): string[] {
    const { book } = this.#context;
    return this.timelinesOf(chatId).filter((id) => !book.follows(timelineStream(id)));
  }

  #follow(stream: StreamRef): void {
    const { book } = this.#context;
    if (book.follows(stream)) return;
    book.want(stream);
    this.subscribe([stream]);
  }

  #unfollow(streams: readonly StreamRef[]): void {
    const { book, send } = this.#context;
    // What is being opened belongs to the time before: who gets in again needs the state anew.
    for (const stream of streams) this.#openings.forget(streamKeyString(stream));
    const followed = streams.filter((stream) => book.follows(stream));
    for (const stream of followed) book.drop(stream);
    if (followed.length === 0) return;
    send({ case: "unsubscribe", value: { streams: followed.map(toStreamKey) } });
  }
}
