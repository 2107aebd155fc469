import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { type Notification, NotificationSchema } from "@proto/ulmera/v1/domain/notification_pb";
import { UserStreamEventSchema } from "@proto/ulmera/v1/events/events_pb";
import type { ListNotificationsResponse } from "@proto/ulmera/v1/rpc/notification_pb";
import { uuidFromString, uuidToString } from "@/schema/ids";
import type { OperationTelemetry } from "@/telemetry/operations";
import type { RpcClients } from "@/wire/rpc-clients";
import { applyUserEvent } from "../world/appliers/user-events";
import type { World } from "../world/world";
import { absorbRecord, introduced } from "./answers";
import { type RunOperation, zoneOperations } from "./zone-operation";

/** What the bell shows. */
export class NotificationsZone {
  readonly #run: RunOperation;

  constructor(
    private readonly world: World,
    private readonly rpc: RpcClients["notification"],
    telemetry?: OperationTelemetry,
  ) {
    this.#run = zoneOperations("notifications", telemetry);
  }

  /** One page, the newest first. The first one of the full list also tells what is gone. */
  list({
    cursor,
    unreadOnly,
  }: {
    cursor?: Uint8Array;
    unreadOnly?: boolean;
  } = {}): Promise<ListNotificationsResponse> {
    return this.#run("list", async (options) => {
      const { notifications } = this.world.tables;
      const before = notifications.byId();
      const request = { page: { cursor }, unreadOnly };
      const answer = await introduced(this.world, this.rpc.listNotifications(request, options));
      const isNewestPage = !cursor?.length && !unreadOnly;
      const isWholeList = !answer.page?.nextCursor.length;
      if (isNewestPage) this.#prune(before, answer.notifications, isWholeList);
      for (const notification of answer.notifications) {
        absorbRecord(notifications, NotificationSchema, notification);
      }
      if (isNewestPage) {
        this.world.recountUnseen(answer.notifications, isWholeList);
        this.world.loadedLists.set({ ...this.world.loadedLists.get(), notifications: true });
      }
      return answer;
    });
  }

  /** Everything up to this one has been seen. */
  markSeen(lastSeenId: string): Promise<void> {
    return this.#run("markSeen", async (options) => {
      const value = { lastSeenId: uuidFromString(lastSeenId) };
      await this.rpc.markNotificationsSeen(value, options);
      this.#apply({ case: "notificationsSeen", value });
    });
  }

  markRead(ids: readonly string[], all = false): Promise<void> {
    return this.#run("markRead", async (options) => {
      const value = { ids: ids.map(uuidFromString), all };
      await this.rpc.markNotificationsRead(value, options);
      this.#apply({ case: "notificationsRead", value });
    });
  }

  delete(ids: readonly string[]): Promise<void> {
    return this.#run("delete", async (options) => {
      const value = { ids: ids.map(uuidFromString) };
      await this.rpc.deleteNotifications(value, options);
      this.#apply({ case: "notificationsRemoved", value });
    });
  }

  /** The same change comes as an event too: whichever is first, the other one changes nothing. */
  #apply(kind: MessageInitShape<typeof UserStreamEventSchema>["kind"]): void {
    applyUserEvent(this.world, create(UserStreamEventSchema, { kind }));
  }

  /**
   * Forgets what the newest page would hold if the service still had it. What came or changed while
   * the page was on its way may be newer than the page, and stays.
   */
  #prune(
    before: ReadonlyMap<string, Notification>,
    page: readonly Notification[],
    isWholeList: boolean,
  ): void {
    const { notifications } = this.world.tables;
    const listed = new Set(page.map(({ id }) => uuidToString(id)));
    const oldest = isWholeList ? undefined : page.at(-1);
    for (const [id, notification] of before) {
      if (listed.has(id) || notifications.get(id) !== notification) continue;
      if (!oldest || !isOlder(notification, oldest)) this.world.dropNotification(id);
    }
  }
}

/** By the order of the list: the time of the last change, then the id as text. */
function isOlder(a: Notification, b: Notification): boolean {
  if (a.updatedAtMs !== b.updatedAtMs) return a.updatedAtMs < b.updatedAtMs;
  return (uuidToString(a.id) ?? "") < (uuidToString(b.id) ?? "");
}
