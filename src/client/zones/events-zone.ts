import { ChatEventSchema, type EventRsvp, type RsvpStatus } from "@proto/ulmera/v1/domain/event_pb";
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { uuidFromString, uuidToString } from "@/schema/ids";
import type { OperationTelemetry } from "@/telemetry/operations";
import type { RpcClients } from "@/wire/rpc-clients";
import { rsvpKey, type World } from "../world/world";
import { absorbRecord } from "./answers";
import { fileRefOf } from "./file-refs";
import { type RunOperation, zoneOperations } from "./zone-operation";

/** Without an id the event is a new one. An absent cover, rule or call room stays as it is. */
export type EventFields = {
  eventId?: string | null;
  title: string;
  description?: string;
  coverFileId?: string | null;
  clearCover?: boolean;
  startsAtMs: bigint | number;
  durationMin: number;
  /** Empty makes it a single event. */
  rrule?: string;
  timezone: string;
  callId?: string | null;
  clearCall?: boolean;
};

/** Events of chats, and who comes. */
export class EventsZone {
  readonly #run: RunOperation;

  constructor(
    private readonly world: World,
    private readonly rpc: RpcClients["event"],
    telemetry?: OperationTelemetry,
  ) {
    this.#run = zoneOperations("events", telemetry);
  }

  /** Gives the event's id. */
  upsertEvent(chatId: string, fields: EventFields): Promise<string | null> {
    return this.#run("upsertEvent", async (options) => {
      const { eventId, coverFileId, callId, ...plain } = fields;
      const request = {
        ...plain,
        chatId: uuidFromString(chatId),
        eventId: eventId ? uuidFromString(eventId) : undefined,
        coverFile: coverFileId ? fileRefOf(this.world, coverFileId) : undefined,
        startsAtMs: BigInt(fields.startsAtMs),
        callId: callId ? uuidFromString(callId) : undefined,
      };
      const { event } = await this.rpc.upsertEvent(request, options);
      return absorbRecord(this.world.tables.events, ChatEventSchema, event);
    });
  }

  deleteEvent(eventId: string): Promise<void> {
    return this.#run("deleteEvent", async (options) => {
      await this.rpc.deleteEvent({ eventId: uuidFromString(eventId) }, options);
      this.world.dropEvent(eventId);
    });
  }

  /** Answers for a whole event, or for one occurrence of a series. UNSPECIFIED takes it back. */
  setRsvp(eventId: string, status: RsvpStatus, occurrenceAtMs?: bigint | number): Promise<void> {
    return this.#run("setRsvp", async (options) => {
      const request = {
        eventId: uuidFromString(eventId),
        status,
        occurrenceAtMs: occurrenceAtMs === undefined ? undefined : BigInt(occurrenceAtMs),
      };
      const { rsvp } = await this.rpc.setRsvp(request, options);
      const { myRsvps } = this.world.tables;
      const key = rsvpKey(eventId, occurrenceAtMs);
      if (rsvp) myRsvps.setKey(key, rsvp);
      else myRsvps.delKey(key);
      if (occurrenceAtMs === undefined) this.#replaceOwnAnswer(eventId, rsvp);
    });
  }

  /** All events of a chat. Gives their ids. */
  listChatEvents(chatId: string): Promise<string[]> {
    return this.#run("listChatEvents", async (options) => {
      const { chats, events, eventRsvps, listedEvents, myRsvps } = this.world.tables;
      const before = events.byId();
      const answer = await this.rpc.listChatEvents({ chatId: uuidFromString(chatId) }, options);
      const listed = new Set(answer.events.map(({ id }) => uuidToString(id)));
      for (const [id, event] of before) {
        // An event that came or changed meanwhile may be newer than the answer.
        const isUntouched = events.get(id) === event;
        const isHere = uuidToString(event.chatId) === chatId;
        if (isHere && isUntouched && !listed.has(id)) this.world.dropEvent(id);
      }
      const eventIds = answer.events.flatMap((event) => {
        const id = absorbRecord(events, ChatEventSchema, event);
        if (id === null) return [];
        const rsvps = answer.rsvps.filter(({ eventId }) => uuidToString(eventId) === id);
        eventRsvps.setKey(id, rsvps);
        const own = rsvps.find((rsvp) => this.#isOwn(rsvp));
        if (own) myRsvps.setKey(rsvpKey(id), own);
        return id;
      });
      this.absorbCovers(answer.coverFiles);
      // Of a chat that the user only looks at, no stream tells what changes.
      if (chats.has(chatId)) listedEvents.setKey(chatId, true);
      return eventIds;
    });
  }

  /** What happens in all chats of the user, and in which of them they may plan. */
  getAgenda(
    fromMs: bigint | number,
    toMs: bigint | number,
  ): Promise<{ items: AgendaItem[]; manageableChatIds: string[] }> {
    return this.#run("getAgenda", async (options) => {
      const request = { fromMs: BigInt(fromMs), toMs: BigInt(toMs) };
      const { events } = this.world.tables;
      const before = events.byId();
      const { items, coverFiles, manageableChatIds } = await this.rpc.getAgenda(request, options);
      const changedMeanwhile = new Set(
        items.flatMap(({ event }) => {
          const id = uuidToString(event?.id);
          return id !== null && events.get(id) !== before.get(id) ? id : [];
        }),
      );
      for (const { event } of items) {
        // What came, changed or went meanwhile is newer than the answer.
        if (changedMeanwhile.has(uuidToString(event?.id) ?? "")) continue;
        absorbRecord(events, ChatEventSchema, event);
      }
      this.absorbCovers(coverFiles);
      return {
        items,
        manageableChatIds: manageableChatIds.flatMap((id) => uuidToString(id) ?? []),
      };
    });
  }

  absorbCovers(files: readonly MediaFile[]): void {
    this.world.storeFiles(files);
  }

  #isOwn({ userId }: EventRsvp): boolean {
    return uuidToString(userId) === this.world.selfId.get();
  }

  #replaceOwnAnswer(eventId: string, rsvp: EventRsvp | undefined): void {
    if (this.world.selfId.get() === null) return;
    const { eventRsvps } = this.world.tables;
    const others = (eventRsvps.get(eventId) ?? []).filter((answer) => !this.#isOwn(answer));
    eventRsvps.setKey(eventId, rsvp ? [...others, rsvp] : others);
  }
}
