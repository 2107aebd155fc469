import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { uuidFromString, uuidToString } from "@/schema/ids";
import type { WorldTables } from "../world/world-tables";
import type { SyncContext } from "./context";

const MAX_USERS = 200;
const FLUSH_DELAY_MS = 150;

export type FocusTables = Pick<
  WorldTables,
  "chats" | "windows" | "participants" | "callParticipants"
>;

/**
 * The people whose presence is worth knowing, the most wanted first: those that a screen asks for,
 * partners of open direct chats, people in calls, then writers and members of open chats.
 */
export function computePresenceFocus(
  selfId: string | null,
  interests: Iterable<readonly string[]>,
  openChats: Iterable<string>,
  tables: FocusTables,
): string[] {
  const focus = new Set<string>();
  const add = (userId: string | null) => {
    if (userId !== null && userId !== selfId && focus.size < MAX_USERS) focus.add(userId);
  };
  const addUsers = (users: Iterable<{ userId?: Uuid }>) => {
    for (const { userId } of users) add(uuidToString(userId));
  };
  const chats = [...openChats].flatMap((chatId) => {
    const chat = tables.chats.get(chatId);
    return chat ? [{ chatId, chat }] : [];
  });

  for (const userIds of interests) for (const userId of userIds) add(userId);
  for (const { chat } of chats) {
    if (chat.kind !== ChatKind.DIRECT) continue;
    add(uuidToString(chat.dmUserAId));
    add(uuidToString(chat.dmUserBId));
  }
  for (const people of tables.callParticipants.values()) addUsers(people);
  for (const { chat } of chats) {
    const window = tables.windows.get(uuidToString(chat.timelineId) ?? "");
    for (const message of window?.messages.toReversed() ?? []) {
      add(uuidToString(message.senderUserId));
    }
  }
  for (const { chatId } of chats) addUsers(tables.participants.get(chatId) ?? []);
  return [...focus];
}

/** Equal for lists of the same people in any order. */
export const focusKey = (userIds: readonly string[]): string => userIds.toSorted().join(",");

/** Tells the service whose presence the user sees, when that changes. */
export class PresenceFocus {
  readonly #context: SyncContext;
  readonly #interests = new Map<string, readonly string[]>();
  /** How often each chat is on screen, in the order in which they came there. */
  readonly #openChats = new Map<string, number>();
  #sentKey = "";
  #timer: ReturnType<typeof setTimeout> | undefined;
  #detach: (() => void)[] = [];

  constructor(context: SyncContext) {
    this.#context = context;
  }

  get openChats(): readonly string[] {
    return [...this.#openChats.keys()];
  }

  get current(): string[] {
    const { selfId, tables } = this.#context.world;
    return computePresenceFocus(selfId.get(), this.#interests.values(), this.openChats, tables);
  }

  showChat(chatId: string): void {
    this.#openChats.set(chatId, (this.#openChats.get(chatId) ?? 0) + 1);
    this.#changed();
  }

  hideChat(chatId: string): void {
    const count = (this.#openChats.get(chatId) ?? 0) - 1;
    if (count > 0) this.#openChats.set(chatId, count);
    else this.#openChats.delete(chatId);
    this.#changed();
  }

  setInterest(source: string, userIds: readonly string[]): void {
    if (userIds.length > 0) this.#interests.set(source, [...new Set(userIds)]);
    else this.#interests.delete(source);
    this.#changed();
  }

  /** Follows what the focus is made of, until `detach`. */
  attach(): void {
    this.detach();
    const { chats, windows, participants, callParticipants } = this.#context.world.tables;
    const changed = () => this.#changed();
    const whenOpen = (isOpen: (key: string) => boolean) => (key?: string) => {
      if (key === undefined || isOpen(key)) changed();
    };
    const isOpenChat = (chatId: string) => this.#openChats.has(chatId);
    const isOpenTimeline = (timelineId: string) =>
      this.openChats.some((id) => uuidToString(chats.get(id)?.timelineId) === timelineId);
    this.#detach = [
      chats.listen(whenOpen(isOpenChat)),
      windows.listen(whenOpen(isOpenTimeline)),
      participants.listen(whenOpen(isOpenChat)),
      callParticipants.listen(changed),
    ];
  }

  detach(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    for (const stop of this.#detach.splice(0)) stop();
  }

  /** A new stream knows nothing of the focus that the one before was told. */
  streamOpened(): void {
    this.#sentKey = "";
    this.#flush();
  }

  clear(): void {
    this.#interests.clear();
    this.#openChats.clear();
    this.#sentKey = "";
  }

  /** However much changes at once, the focus is worked out once, after a moment. */
  #changed(): void {
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined;
      this.#flush();
    }, FLUSH_DELAY_MS);
  }

  #flush(): void {
    const { send, telemetry } = this.#context;
    const focus = this.current;
    const key = focusKey(focus);
    if (key === this.#sentKey) return;
    if (!send({ case: "presenceSubscribe", value: { userIds: focus.map(uuidFromString) } })) return;
    this.#sentKey = key;
    telemetry.event("sync.presence.focus", { users: focus.length });
  }
}
