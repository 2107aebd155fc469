import type { DescMessage, MessageShape } from "@bufbuild/protobuf";
import { equals } from "@bufbuild/protobuf";
import { type ChatParticipant, ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import type { EventRsvp } from "@proto/ulmera/v1/domain/event_pb";
import type { MediaFile, Soundpack } from "@proto/ulmera/v1/domain/media_pb";
import { MediaFileSchema, SoundpackSchema, WebPageSchema } from "@proto/ulmera/v1/domain/media_pb";
import { type NewsPost, NewsPostSchema } from "@proto/ulmera/v1/domain/news_pb";
import type { Notification, NotificationState } from "@proto/ulmera/v1/domain/notification_pb";
import { UserSchema, type UserSettings } from "@proto/ulmera/v1/domain/user_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { type Presence, PresenceSchema } from "@proto/ulmera/v1/events/ephemeral_pb";
import type { EntityBundle } from "@proto/ulmera/v1/events/events_pb";
import { TableStore } from "@/lib/store/table-store";
import { ValueStore } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { DialPhase, SyncPhase } from "@/wire/phases";
import { withMembers } from "./members";
import { ownReactions } from "./own-reactions";
import { makeWorldTables, type WorldTables, worldTableNames, worldTables } from "./world-tables";

export type ConnectionState = {
  reconnect: DialPhase;
  sync: SyncPhase;
  /** When the next dial is due, in epoch milliseconds. */
  nextRetryAtMs: number | null;
};

/**
 * What the service has to say before the streams can go on: everything, because nobody knows what was
 * missed, or only the newest on top of what is there.
 */
export type StateNeed = "anew" | "on top";

/** Never reset, so that a revision seen before a reset never comes again. */
let revisionCounter = 0;

/** An answer to a whole event, or to one occurrence of it. */
export const rsvpKey = (eventId: string, occurrenceMs?: bigint | number): string =>
  occurrenceMs === undefined ? eventId : `${eventId}:${occurrenceMs}`;

/** Stores a record unless an equal one is there: rows that say the same keep their identity. */
export function upsertIfChanged<Schema extends DescMessage>(
  table: TableStore<MessageShape<Schema>>,
  schema: Schema,
  key: string | null,
  row: MessageShape<Schema>,
): void {
  if (key === null) return;
  const stored = table.get(key);
  // Also what is shown already has to be told: it may be only the user's word so far.
  table.setKey(key, stored && equals(schema, stored, row) ? stored : row);
}

const idOf = (record: { id?: Uuid }): string | null => uuidToString(record.id);

/** Inserts the records whose ids are new. */
function fillGaps<Row extends { id?: Uuid }>(
  table: TableStore<Row>,
  records: readonly Row[],
): void {
  for (const record of records) {
    const id = uuidToString(record.id);
    if (id !== null && !table.has(id)) table.setKey(id, record);
  }
}

/**
 * Everything the client knows, as observable tables of immutable records. Pure data: no network, no
 * clock. Other tabs and the offline cache fill it as well as the service.
 */
export class World {
  readonly tables: WorldTables = makeWorldTables();
  readonly selfId = new ValueStore<string | null>(null);
  readonly connection = new ValueStore<ConnectionState>({
    reconnect: DialPhase.Idle,
    sync: SyncPhase.Idle,
    nextRetryAtMs: null,
  });
  /** What the list of chats shows is back from the disk. */
  readonly isRestored = new ValueStore(false);
  readonly settings = new ValueStore<UserSettings | null>(null);
  readonly notificationState = new ValueStore<NotificationState | null>(null);
  readonly newsUnread = new ValueStore(0);
  /** What the service has listed since the start: until then an empty list says nothing. */
  readonly loadedLists = new ValueStore({ news: false, notifications: false });
  readonly ownReactions = ownReactions(this);
  /**
   * By timeline: the last message that the service's own count of unread ones knows of. Events of
   * messages up to it may still come, and must not be counted again.
   */
  readonly countedUpTo = new Map<string, bigint>();
  /** Null while the streams bring all that is missing here. Whoever goes on with the world has to know. */
  readonly stateNeed = new ValueStore<StateNeed | null>("on top");
  /** By chat: the last event, of its stream or its forum's, that the number of its members holds. */
  readonly membersCountedTo = new TableStore<bigint>();

  /** Lists made from the timeline's messages are out of date. */
  touchTimeline(timelineId: string): void {
    this.tables.timelineRevisions.setKey(timelineId, ++revisionCounter);
  }

  touchPins(timelineId: string): void {
    this.tables.pinRevisions.setKey(timelineId, ++revisionCounter);
  }

  /**
   * Fills gaps: what is known already stays, since the bundle of an old event may be older. Packs of
   * sounds are told of in no other way, and are saved whole: an old list would undo what others added.
   */
  introduce(bundle: EntityBundle | undefined): void {
    if (!bundle) return;
    fillGaps(this.tables.users, bundle.users);
    fillGaps(this.tables.chats, bundle.chats);
    fillGaps(this.tables.files, bundle.files);
    fillGaps(this.tables.webPages, bundle.webPages);
    this.#storeSoundpacks(bundle.soundpacks);
    const { participants } = this.tables;
    const byChat = new Map<string, ChatParticipant[]>();
    for (const participant of bundle.participants) {
      const chatId = uuidToString(participant.chatId) ?? "";
      const rows = byChat.get(chatId);
      if (rows) rows.push(participant);
      else if (chatId) byChat.set(chatId, [participant]);
    }
    for (const [chatId, rows] of byChat) {
      participants.setKey(chatId, withMembers(participants.get(chatId) ?? [], rows));
    }
  }

  /** Refreshes what is known: for answers that describe the state as it is now. */
  absorb(bundle: EntityBundle | undefined): void {
    if (!bundle) return;
    const { users, chats, webPages } = this.tables;
    for (const user of bundle.users) upsertIfChanged(users, UserSchema, idOf(user), user);
    for (const chat of bundle.chats) upsertIfChanged(chats, ChatSchema, idOf(chat), chat);
    for (const page of bundle.webPages) upsertIfChanged(webPages, WebPageSchema, idOf(page), page);
    this.#storeSoundpacks(bundle.soundpacks);
    this.storeFiles(bundle.files);
  }

  #storeSoundpacks(packs: readonly Soundpack[]): void {
    const { soundpacks } = this.tables;
    for (const pack of packs) upsertIfChanged(soundpacks, SoundpackSchema, idOf(pack), pack);
  }

  /** The one way files are refreshed: an update without an access token keeps the one known. */
  storeFiles(files: readonly MediaFile[]): void {
    for (const file of files) {
      const id = idOf(file);
      const known = id === null ? undefined : this.tables.files.get(id);
      const accessToken = file.accessToken.length > 0 ? file.accessToken : known?.accessToken;
      const whole = accessToken ? { ...file, accessToken } : file;
      upsertIfChanged(this.tables.files, MediaFileSchema, id, whole);
    }
  }

  applyPresence(updates: readonly Presence[]): void {
    for (const update of updates) {
      upsertIfChanged(this.tables.presence, PresenceSchema, uuidToString(update.userId), update);
    }
  }

  absorbNews(posts: readonly NewsPost[], files: readonly MediaFile[]): void {
    this.storeFiles(files);
    for (const post of posts) upsertIfChanged(this.tables.news, NewsPostSchema, idOf(post), post);
  }

  clearNews(): void {
    this.tables.news.clear();
    this.newsUnread.set(0);
  }

  /** Forgets a chat with its timeline, its call and its events. */
  dropChat(chatId: string): void {
    const { tables } = this;
    const chat = tables.chats.get(chatId);
    for (const name of [
      "chats",
      "chatRoles",
      "botCommands",
      "replyKeyboards",
      "chatMe",
      "participantsCount",
      "participants",
      "chatSettings",
      "listedEvents",
    ] as const) {
      tables[name].delKey(chatId);
    }
    this.membersCountedTo.delKey(chatId);
    const timelineId = uuidToString(chat?.timelineId);
    if (timelineId !== null) this.dropTimeline(timelineId);
    const callId = uuidToString(chat?.callId);
    if (callId !== null) {
      const ofCall = uuidToString(tables.calls.get(callId)?.timelineId);
      if (ofCall !== null) this.dropTimeline(ofCall);
      tables.calls.delKey(callId);
      tables.callParticipants.delKey(callId);
    }
    for (const [eventId, event] of [...tables.events.entries()]) {
      if (uuidToString(event.chatId) === chatId) this.dropEvent(eventId);
    }
  }

  dropTimeline(timelineId: string): void {
    this.tables.drafts.own.forget(timelineId);
    this.tables.readStates.own.forget(timelineId);
    for (const name of [
      "windows",
      "timelines",
      "lastMessages",
      "readStates",
      "drafts",
      "typing",
      // Without this entry the timeline's state is asked for again when it is opened.
      "othersRead",
    ] as const) {
      this.tables[name].delKey(timelineId);
    }
    this.countedUpTo.delete(timelineId);
  }

  dropEvent(eventId: string): void {
    const { events, eventRsvps, myRsvps } = this.tables;
    events.delKey(eventId);
    eventRsvps.delKey(eventId);
    for (const key of [...myRsvps.keys()]) if (key.startsWith(eventId)) myRsvps.delKey(key);
  }

  dropNotification(id: string): void {
    if (!this.tables.notifications.has(id)) return;
    this.tables.notifications.delKey(id);
    const state = this.notificationState.get();
    if (!state || state.unseenCount <= 0) return;
    const lastSeenId = uuidToString(state.lastSeenId);
    if (lastSeenId === null || id > lastSeenId) {
      this.notificationState.set({ ...state, unseenCount: state.unseenCount - 1 });
    }
  }

  /**
   * Counts the unseen notifications anew, given the newest page of them: events may have added some
   * that the service's own count held already. A page that ends before the last seen one can't tell.
   */
  recountUnseen(page: readonly Notification[], isWholeList: boolean): void {
    const state = this.notificationState.get();
    if (!state) return;
    const oldestId = uuidToString(page.at(-1)?.id);
    const seesLastSeen = oldestId !== null && oldestId <= (uuidToString(state.lastSeenId) ?? "");
    if (isWholeList || seesLastSeen) this.notificationsSeen(state.lastSeenId);
  }

  /**
   * All up to this one have been seen. Newer ones may be here already, and are counted. An older one
   * than is known comes late.
   */
  notificationsSeen(seen: Uuid | undefined): void {
    const state = this.notificationState.get();
    if (!state) return;
    const isLate = (uuidToString(seen) ?? "") < (uuidToString(state.lastSeenId) ?? "");
    const lastSeenId = isLate ? state.lastSeenId : seen;
    const seenId = uuidToString(lastSeenId) ?? "";
    const unseenCount = [...this.tables.notifications.keys()].filter((id) => id > seenId).length;
    this.notificationState.set({ ...state, lastSeenId, unseenCount });
  }

  /** Forgets an invite and the notifications that are about it. */
  dropInvite(inviteId: string): void {
    this.tables.invites.delKey(inviteId);
    for (const [id, { invite }] of [...this.tables.notifications.entries()]) {
      if (uuidToString(invite?.id) === inviteId) this.dropNotification(id);
    }
  }

  /** Takes the user's own answers to whole events over from everybody's. */
  adoptOwnSeriesRsvps(): void {
    const selfId = this.selfId.get();
    if (selfId === null) return;
    const { eventRsvps, myRsvps } = this.tables;
    for (const [eventId, answers] of eventRsvps.entries()) {
      const own = answers.find((answer: EventRsvp) => uuidToString(answer.userId) === selfId);
      if (own && !myRsvps.has(rsvpKey(eventId))) myRsvps.setKey(rsvpKey(eventId), own);
    }
  }

  /** This tab is the master now: what the user changed through the last one ends here. */
  takeOver(): void {
    const { drafts, readStates } = this.tables;
    for (const own of [drafts.own, readStates.own, this.ownReactions]) own.takeOver();
  }

  /** Empties the world for a fresh state. */
  reset(): void {
    for (const name of worldTableNames)
      if (!worldTables[name].keptByReset) this.tables[name].clear();
    this.settings.set(null);
    this.notificationState.set(null);
    this.countedUpTo.clear();
    this.membersCountedTo.clear();
    this.clearNews();
    this.loadedLists.set({ news: false, notifications: false });
  }
}
