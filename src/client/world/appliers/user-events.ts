/*
 * Applies the events of the user's own stream: chats, contacts, drafts, notifications and the
 * like. `applyUserEvent` passes each event to `runEffect`, which is given the `effects` table and
 * a scope of world and hooks. Many handlers only store or delete a row, and they do so through
 * `putRow` and `deleteRow`, which also keep the record of removed keys that `wasRemoved` reads.
 * Read states, notifications and RSVPs have rules of their own about order and counting, kept in
 * the functions below the table. Hooks tell the caller what the tables alone don't show, such as a
 * lost chat or a revoked session.
 */
import { create } from "@bufbuild/protobuf";
import { type EventRsvp, RsvpStatus } from "@proto/ulmera/v1/domain/event_pb";
import {
  type Notification,
  NotificationStateSchema,
} from "@proto/ulmera/v1/domain/notification_pb";
import type { ReadState } from "@proto/ulmera/v1/domain/timeline_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { UserStreamEvent } from "@proto/ulmera/v1/events/events_pb";
import { uuidToString } from "@/schema/ids";
import { endsWithText } from "@/schema/joined-texts";
import { rsvpKey, type World } from "../world";
import { type ApplierHooks, type Effects, runEffect } from "./effects";
import { deleteRow, putRow } from "./rows";

type Scope = { world: World; hooks: ApplierHooks };

export const applyUserEvent = (
  world: World,
  event: UserStreamEvent,
  hooks: ApplierHooks = {},
): void => runEffect(effects, event, { world, hooks });

const effects: Effects<UserStreamEvent, Scope> = {
  peerUpdated: ({ user }, { world }) => putRow(world.tables.users, user?.id, user),
  membershipGranted({ chat }, { world, hooks }) {
    // Stored before the hook is called, so that whoever listens finds the chat in the table.
    putRow(world.tables.chats, chat?.id, chat);
    const chatId = uuidToString(chat?.id);
    if (chatId !== null) hooks.onMembershipGranted?.(chatId);
  },
  membershipRevoked(fields, { world, hooks }) {
    const chatId = uuidToString(fields.chatId);
    if (chatId === null) return;
    // Called before the chat is dropped, while its data can still be looked up.
    hooks.onChatLost?.(chatId);
    world.dropChat(chatId);
  },

  inviteReceived: ({ invite }, { world }) => putRow(world.tables.invites, invite?.id, invite),
  inviteResolved: ({ inviteId }, { world }) => deleteRow(world.tables.invites, inviteId),
  // Keyed by the other person's user id, as blocks are, because the event of removal names that
  // person and no id of the row.
  contactUpserted: ({ contact }, { world }) =>
    putRow(world.tables.contacts, contact?.contactUserId, contact),
  contactRemoved: ({ contactUserId }, { world }) => deleteRow(world.tables.contacts, contactUserId),
  blockAdded: ({ block }, { world }) => putRow(world.tables.blocks, block?.blockedUserId, block),
  blockRemoved: ({ blockedUserId }, { world }) => deleteRow(world.tables.blocks, blockedUserId),

  settingsUpdated: ({ settings }, { world }) => settings && world.settings.set(settings),
  // The session id is only passed on. Whether it is the session of this client isn't decided here.
  sessionRevoked: ({ sessionId }, { hooks }) => hooks.onAuthLost?.("revoked", sessionId),
  folderUpserted: ({ folder }, { world }) => putRow(world.tables.folders, folder?.id, folder),
  folderRemoved: ({ folderId }, { world }) => deleteRow(world.tables.folders, folderId),
  chatUserSettingsUpdated: ({ settings }, { world }) =>
    putRow(world.tables.chatSettings, settings?.chatId, settings),

  readStateUpdated: ({ readState }, { world }) => applyReadState(world, readState),
  draftUpdated: ({ draft }, { world }) => putRow(world.tables.drafts, draft?.timelineId, draft),
  draftCleared: ({ timelineId }, { world }) => deleteRow(world.tables.drafts, timelineId),
  scheduledUpserted: ({ scheduled }, { world }) =>
    putRow(world.tables.scheduled, scheduled?.id, scheduled),
  scheduledRemoved({ scheduledId }, { world, hooks }) {
    const { scheduled, drafts } = world.tables;
    // Must be read before the row is deleted: the text and timeline of the message are needed
    // below, and the event itself gives only the id.
    const message = scheduled.get(uuidToString(scheduledId) ?? "");
    deleteRow(scheduled, scheduledId);
    // Refused at its time, its words came into the draft just before.
    const draft = drafts.own.wordOf(uuidToString(message?.timelineId) ?? "");
    // The draft compared is the service's word, not what the user has typed over it since. Without
    // a text, or with a draft that ends otherwise, the message just disappears.
    if (message?.text && endsWithText(draft?.text, message.text)) hooks.onWordsReturned?.(message);
  },

  notificationUpserted: ({ notification }, { world }) => upsertNotification(world, notification),
  // "All" reaches the notifications that are loaded. Their keys are copied into an array first,
  // since `markRead` writes to the same table while it goes through them.
  notificationsRead: ({ all, ids }, { world }) =>
    markRead(world, all ? [...world.tables.notifications.keys()] : ids.map(uuidToString)),
  notificationsSeen({ lastSeenId }, { world }) {
    if (uuidToString(lastSeenId) !== null) world.notificationsSeen(lastSeenId);
  },
  notificationsRemoved({ ids }, { world }) {
    for (const id of ids.map(uuidToString)) if (id !== null) world.dropNotification(id);
  },

  eventRsvpChanged: ({ rsvp }, { world }) => putOwnRsvp(world, rsvp),
};

/** Reading never goes back: a state from before the user read on is older than what is shown. */
export function applyReadState(world: World, readState: ReadState | undefined): void {
  const timelineId = uuidToString(readState?.timelineId);
  if (!readState || timelineId === null) return;
  // Compared with the service's last word, not with the row on screen, which may already hold the
  // user's own change. With 50 known, a state at 49 is dropped; one at 50 still passes, so its
  // other fields are taken over.
  const known = world.tables.readStates.own.wordOf(timelineId);
  if (known && readState.lastReadMsgId < known.lastReadMsgId) return;
  world.tables.readStates.setKey(timelineId, readState);
}

function upsertNotification(world: World, notification: Notification | undefined): void {
  const id = uuidToString(notification?.id);
  if (!notification || id === null) return;
  // Asked before the row is stored, since afterwards the answer would be yes for any id. It keeps
  // a changed notification from being counted as unseen twice.
  const isKnown = world.tables.notifications.has(id);
  world.tables.notifications.setKey(id, notification);
  // Before any state has come, counting starts from an empty message, whose count is 0.
  const state = world.notificationState.get() ?? create(NotificationStateSchema);
  if (isKnown || !isNewer(id, state.lastSeenId)) return;
  // A new object, so that the state held before isn't changed in place. Two unseen and one new
  // notification above the last seen id make three.
  world.notificationState.set({ ...state, unseenCount: state.unseenCount + 1 });
}

/**
 * Compares the ids as text, which puts them in order of time only as far as later ids also sort
 * later.
 */
const isNewer = (id: string, seen: Uuid | undefined): boolean => id > (uuidToString(seen) ?? "");

function markRead({ tables }: World, ids: readonly (string | null)[]): void {
  for (const id of ids) {
    const notification = id === null ? undefined : tables.notifications.get(id);
    // Skips ids that can't be read, notifications that aren't loaded and those already read, which
    // spares a write that would change nothing.
    if (id === null || !notification || notification.isRead) continue;
    tables.notifications.setKey(id, { ...notification, isRead: true });
  }
}

function putOwnRsvp({ tables }: World, rsvp: EventRsvp | undefined): void {
  const eventId = uuidToString(rsvp?.eventId);
  if (!rsvp || eventId === null) return;
  // The time of the occurrence is part of the key, so each date of a repeating event has its own
  // answer.
  const key = rsvpKey(eventId, rsvp.occurrenceAtMs);
  // An unspecified status stands for no answer: the row is removed, not stored with that status.
  if (rsvp.status === RsvpStatus.UNSPECIFIED) tables.myRsvps.delKey(key);
  else tables.myRsvps.setKey(key, rsvp);
}
