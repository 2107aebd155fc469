import type { NotificationState } from "@proto/ulmera/v1/domain/notification_pb";
import type { UserSettings } from "@proto/ulmera/v1/domain/user_pb";
import type { EphemeralEvent } from "@proto/ulmera/v1/events/ephemeral_pb";
import { TableStore } from "@/lib/store/table-store";
import { type Readable, type Unsubscribe, ValueStore } from "@/lib/store/value-store";
import type { TraceCarrier } from "@/telemetry/trace-carrier";
import type { DialPhase, SyncPhase, TabRole } from "@/wire/phases";
import type { ReturnedWords } from "./drafts/returned-words";
import type { WrittenTexts } from "./drafts/written-texts";
import type { PendingMessage } from "./queue/pending-message";
import type { ConnectionState } from "./world/world";
import type { WorldTables } from "./world/world-tables";
import type { ActivityZone } from "./zones/activity-zone";
import type { BotsZone } from "./zones/bots-zone";
import type { CallsZone } from "./zones/calls-zone";
import type { ChatsZone } from "./zones/chats-zone";
import type { DeviceZone } from "./zones/device-zone";
import type { EventsZone } from "./zones/events-zone";
import type { FeedbackZone } from "./zones/feedback-zone";
import type { InvitesZone } from "./zones/invites-zone";
import type { MediaZone } from "./zones/media-zone";
import type { NewsZone } from "./zones/news-zone";
import type { NotificationsZone } from "./zones/notifications-zone";
import type { PresenceZone } from "./zones/presence-zone";
import type { TimelineZone } from "./zones/timeline/timeline-zone";
import type { UsersZone } from "./zones/users-zone";

/** What screens read: everything that the client knows, and the messages on their way. */
export interface ClientStores extends WorldTables {
  /** By the id of the scheduled message that was refused. */
  readonly returnedWords: TableStore<ReturnedWords>;
  readonly selfId: Readable<string | null>;
  readonly connection: Readable<ConnectionState>;
  /** What the list of chats shows is back from the disk. */
  readonly isRestored: Readable<boolean>;
  readonly settings: Readable<UserSettings | null>;
  readonly notificationState: Readable<NotificationState | null>;
  readonly newsUnread: Readable<number>;
  /** What the service has listed since the start: until then an empty list says nothing. */
  readonly loadedLists: Readable<{ readonly news: boolean; readonly notifications: boolean }>;
  /** Of the one tab that runs the sync engine. */
  readonly syncPhase: Readable<SyncPhase>;
  readonly reconnectPhase: Readable<DialPhase>;
  /** By random id. */
  readonly pendingMessages: TableStore<PendingMessage>;
  /** By timeline: random ids. */
  readonly pendingIdsByTimeline: TableStore<readonly string[]>;
  /** The oldest first. */
  pendingByTimeline(timelineId: string): PendingMessage[];
  discardPending(randomId: string): void;
  retryPending(randomId: string): void;
}

/** The operations of a zone. In a second tab something else offers the same ones. */
type Operations<Zone> = Pick<Zone, keyof Zone>;

/** What delivers the queue's messages and the user's intents: called by a screen, it would pass them by. */
type Deliveries = "scheduleRequest" | "sendDraft" | "sendMarkRead" | "sendNow" | "sendSetReactions";

/** The client of a signed-in user, or of a guest in a call, as the page uses it. */
export interface UlmeraClient {
  readonly stores: ClientStores;
  /** A guest has no account. */
  readonly guestMode: boolean;
  readonly role: TabRole;
  readonly reconnect: {
    /** Epoch milliseconds. */
    readonly nextRetryAt: Readable<number | null>;
    /** Dials at once if it waits for the next try. */
    retryNow(): void;
  };

  readonly activity: Operations<ActivityZone>;
  readonly bots: Operations<BotsZone>;
  readonly calls: Operations<CallsZone>;
  readonly chats: Operations<ChatsZone>;
  readonly device: Operations<DeviceZone>;
  readonly events: Operations<EventsZone>;
  readonly feedback: Operations<FeedbackZone>;
  readonly invites: Operations<InvitesZone>;
  readonly media: Operations<MediaZone>;
  readonly news: Operations<NewsZone>;
  readonly notifications: Operations<NotificationsZone>;
  readonly presence: Operations<PresenceZone>;
  readonly timeline: Omit<Operations<TimelineZone>, Deliveries>;
  readonly users: Operations<UsersZone>;

  /** What is being written and is no draft yet. */
  readonly writtenTexts: WrittenTexts;
  /** Resolves when the messages on their way outlive this page. */
  messagesStored(): Promise<void>;
  /** Some don't yet, or never will: their files are too large for the disk. */
  readonly hasUnstoredMessages: Readable<boolean>;
  /** By random id: the user sent this message in this tab. */
  isWrittenHere(randomId: string): boolean;

  /**
   * Every tab hears of everything, and the user is to be told once: true for the first tab that asks
   * about the same.
   */
  claimWord(about: string): Promise<boolean>;

  openChat(chatId: string): Promise<void>;
  closeChat(chatId: string): Promise<void>;
  /** Called with the number of a newer build that runs in another tab. */
  onSuperseded(listener: (build: number) => void): Unsubscribe;
  /** What the work starts before its first pause becomes a part of the given operation. */
  withTelemetryContext<Result>(context: TraceCarrier, work: () => Result): Result;

  start(): Promise<void>;
  /** For good: the next session has a client of its own. */
  stop(): Promise<void>;
}

/** The page's one client; null while nobody is signed in. */
export const clientAtom = new ValueStore<UlmeraClient | null>(null);

/** What screens listen to while there is no client. */
export const emptyTableAtom = new TableStore<never>();
export const nullValueAtom = new ValueStore<null>(null);

export const ulmeraOrNull = (): UlmeraClient | null => clientAtom.get();

export function ulmera(): UlmeraClient {
  const client = clientAtom.get();
  if (!client) throw new Error("ulmera(): клиент не инициализирован (разлогинен?)");
  return client;
}

type EphemeralListener = (event: EphemeralEvent) => void;

/** Whoever builds a client passes its short-lived events on to these. */
export const ephemeralListeners = new Set<EphemeralListener>();

/** Hears the short-lived events of every client that the page will have. */
export function subscribeEphemeral(listener: EphemeralListener): Unsubscribe {
  ephemeralListeners.add(listener);
  return () => ephemeralListeners.delete(listener);
}
