/*
 * Compares the games in each person's presence with those seen before, and announces what was
 * added. The first sight of a person only fills the memory, so a game already running is not taken
 * for a new one. Friendship, the user's own id and the age of the game are checked before
 * announcing; whether the game still runs is checked when the words are composed.
 */
import { type Activity, ActivityType } from "@proto/ulmera/v1/domain/activity_pb";
import type { UlmeraClient } from "@/client/current-client";
import { translate } from "@/i18n/i18n";
import type { Unsubscribe } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { appModeFeatures } from "@/shell/app-mode";
import { routeTargetUrl } from "@/shell/notifications/open-notification";
import { uiSounds } from "@/shell/ui-sounds";
import { dmPeerId } from "@/text/chat-names";
import { displayName } from "@/text/names";
import type { Announcer, Speech } from "./announcer";

const playGameStart = () => uiSounds.gameStart.play();

/** A game that was begun earlier is no news, whenever we hear of it. */
const freshMs = 60_000;

/** Tells when somebody whom the user knows begins to play. */
export function announceGames({ stores }: UlmeraClient, announcer: Announcer): Unsubscribe {
  const { chats, contacts, participants, presence, selfId, users } = stores;
  /** By person: what they are known to play. Whom we see first may have played for hours. */
  const known = new Map<string, ReadonlySet<string>>();

  const directChatWith = (userId: string): string | undefined =>
    [...chats.entries()].find(([, chat]) => dmPeerId(chat, selfId.get()) === userId)?.[0];
  // Contacts, a direct chat or a shared member list are each enough. The costlier searches come
  // last and run only if the earlier ones fail.
  const isFriend = (userId: string): boolean =>
    contacts.has(userId) ||
    directChatWith(userId) !== undefined ||
    [...participants.values()].some((members) =>
      members.some((member) => uuidToString(member.userId) === userId),
    );
  const gamesOf = (userId: string): Activity[] =>
    (presence.get(userId)?.activities ?? []).filter(({ type }) => type === ActivityType.PLAYING);

  const speechOf = (userId: string, game: string): Speech | null => {
    const user = users.get(userId);
    // Null if the person is unknown or has left the game by now.
    if (!user || !gamesOf(userId).some(({ name }) => name === game)) return null;
    const chatId = directChatWith(userId);
    return {
      title: displayName(user),
      body: translate("ulmera.left.notifications.gameStarted", { game }),
      tag: `game:${userId}:${game}`,
      iconFileId: uuidToString(user.avatarFileId),
      route: routeTargetUrl(chatId ? { kind: "chat", chatId } : { kind: "app" }),
      whileLooking: playGameStart,
    };
  };
  const look = (userId: string) => {
    const before = known.get(userId);
    const games = gamesOf(userId);
    // Stored before the checks below, so a game that is passed over now does not count as new at
    // the next change.
    if (presence.has(userId)) known.set(userId, new Set(games.map(({ name }) => name)));
    else known.delete(userId);
    const started = before ? games.filter(({ name }) => !before.has(name)) : [];
    if (started.length === 0 || userId === selfId.get() || !isFriend(userId)) return;
    const now = Date.now();
    for (const { name, timestamps } of started) {
      // A missing or zero start time counts as now.
      const startedAtMs = Number(timestamps?.startedAtMs ?? 0) || now;
      // A game begun 90 seconds ago is skipped, one begun 30 seconds ago is told.
      if (now - startedAtMs > freshMs) continue;
      announcer.announce({
        about: `game:${userId}:${name}:${Math.floor(startedAtMs / freshMs)}`,
        happenedAtMs: now,
        group: userId,
        compose: () => speechOf(userId, name),
      });
    }
  };
  return presence.listen((changed) => {
    // Forgetting everything while detection is off makes the next sight of each person a first one
    // again.
    if (!appModeFeatures.get().hasGameDetection) known.clear();
    else for (const id of changed === undefined ? [...presence.keys()] : [changed]) look(id);
  });
}
