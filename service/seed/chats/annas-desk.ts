/*
 * Adds Anna's personal arrangement on top of chats that other code has opened: saved notes,
 * contacts, archive, mute, pin, folders, notifications and status. Each change is a timed step
 * that reads the chat id when it runs, because the talks passed in may not have been opened yet
 * when this function is called. The times have to fall after the chats exist and after Anna is in
 * them.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { idOf } from "../../core/ids";
import { Talk } from "../talk";
import { texts } from "../words";
import type { World } from "../world";

/** Muted for good. */
const FOR_EVER = 2n ** 63n - 1n;

type Chats = Record<
  "launch" | "studio" | "workshop" | "lunch" | "kino" | "moving" | "oleg" | "marina" | "emily",
  Talk
>;

/** How Anna keeps her things: notes, contacts, folders, and what she has seen of her notifications. */
export function arrangeDesk({ story, cast }: World, chats: Chats): void {
  const { anna, emily, oleg, marina, vera, grace, leo, nina } = cast;
  const { day, ago } = story;
  const { chat, notification, user } = anna.call;

  // The saved chat is looked up in Anna's state by its kind, where other talks create or request
  // theirs.
  const notes = new Talk(story, day(30, "08:00"), async () => {
    const { bundle } = await anna.call.sync.getUserState({});
    return bundle?.chats.find(({ kind }) => kind === ChatKind.SAVED);
  });
  notes.says(day(7, "22:10"), [anna, "Фраза для финала: «Дальше вы знаете дорогу сами»"]);
  notes.says(day(1, "08:15"), [
    anna,
    {
      todo: {
        title: { text: "Взять на прогулку" },
        items: texts("Термос", "Запасные батарейки", "Карту для соседей", "Хорошее настроение"),
      },
    },
  ]);

  story.at(day(39, "10:00"), async () => {
    for (const { id } of [oleg, marina, vera]) await user.addContact({ userId: idOf(id) });
    for (const { id } of [anna, grace, leo, nina]) {
      await emily.call.user.addContact({ userId: idOf(id) });
    }
  });
  // Five minutes after the last read in that chat, and a day after its last messages.
  story.at(day(34, "10:05"), () =>
    chat.updateChatUserSettings({ chatId: chats.moving.chatId, isArchived: true }),
  );
  // The mute end is 2^63 - 1, the largest signed 64-bit integer, so no real time in milliseconds
  // reaches it.
  story.at(day(20, "13:00"), () =>
    chat.updateChatUserSettings({ chatId: chats.lunch.chatId, mutedUntilMs: FOR_EVER }),
  );
  story.at(day(11, "09:00"), () =>
    chat.updateChatUserSettings({ chatId: chats.launch.chatId, pinned: true }),
  );
  // Has to come after 20:00 that day, when Anna is let into `kino`. A talk that has no chat id is
  // dropped from the folder's list.
  story.at(day(1, "20:30"), async () => {
    const addFolder = (title: string, emoji: string, ord: number, talks: Talk[]) =>
      chat.upsertFolder({
        title,
        emoji,
        ord,
        chatIds: talks.flatMap(({ chatId }) => chatId ?? []),
      });
    const { launch, studio, workshop, lunch, kino } = chats;
    await addFolder("Работа", "💼", 1, [launch, studio, workshop, chats.oleg, chats.marina]);
    await addFolder("Друзья", "⛰️", 2, [lunch, kino, chats.emily]);
  });
  // Written below the evening step but timed before it. What arrives after 07:30 is left unread by
  // this step.
  story.at(day(1, "07:30"), async () => {
    for (const { call } of [anna, oleg, emily]) {
      await call.notification.markNotificationsRead({ all: true });
      await call.notification.markNotificationsSeen({});
    }
  });
  // Marks as seen, not as read. Denis follows his link 95 minutes ago, two minutes later than
  // this, so whatever that brings Anna is still unseen.
  story.at(ago(97), () => notification.markNotificationsSeen({}));
  story.at(ago(70), () =>
    user.setCustomStatus({ emoji: "🎧", text: "Слушаю дворы", expiresAtMs: 0n }),
  );
}
