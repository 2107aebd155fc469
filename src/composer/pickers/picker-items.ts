/*
 * Turns stored roles, members, commands and emoji into the short lists that the pickers draw. Each
 * function takes its data and a query, keeps the order of its source and stops at a limit, so
 * which entries are left out depends on that order. A mention also carries the insert that the
 * input is given when it is chosen.
 */
import type { BotCommand } from "@proto/ulmera/v1/domain/bot_pb";
import type { ChatParticipant, ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import type { MentionInsert } from "@/composer/input/entry";
import { roleColor } from "@/derived/chats/roles";
import { translate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { holdsSought } from "@/text/holds-sought";
import { senderDisplayName } from "@/text/names";
import { type RecordsById, recordOf } from "@/text/records";
import type { EmojiIndex } from "@/ui/emoji/emoji-index";

/* What the lists at the caret offer for a query, as plain records. */

export type MentionPickerItem = {
  /**
   * Tells rows apart within one list; the prefix of a role keeps its id from meeting a member's.
   */
  key: string;
  title: string;
  subtitle?: string;
  user?: User;
  /** Of a role. */
  color?: string;
  insert: MentionInsert;
};

export type SlashPickerItem = { key: string; name: string; description: string; bot?: User };

export type EmojiShortcutItem = { key: string; emoji: string; label: string };

/**
 * The mention list also asks for further members only while it has fewer rows than this.
 */
export const maxRows = 30;
/**
 * Three full rows of the grid's eight columns.
 */
const maxEmoji = 24;

type Mentionable = {
  roles: readonly ChatRole[];
  members: readonly ChatParticipant[];
  users: RecordsById<User>;
  selfId: string | null;
};

/** Roles first, then members; the user themselves isn't offered. */
export function mentionItems(
  { roles, members, users, selfId }: Mentionable,
  query: string,
): MentionPickerItem[] {
  const items: MentionPickerItem[] = [];
  for (const { id, name, color, mentionable } of roles) {
    // Both loops count the same array: 30 matching roles leave no room for a member.
    if (items.length === maxRows) break;
    const roleId = uuidToString(id);
    if (!roleId || !mentionable || !holdsSought(name, query)) continue;
    items.push(roleItem(roleId, name, roleColor(color)));
  }
  for (const member of members) {
    if (items.length === maxRows) break;
    const userId = uuidToString(member.userId);
    const user = recordOf(users, userId);
    // A member whose user record isn't known yet has no name to show and is passed over. With
    // selfId null nobody counts as oneself.
    if (!userId || !user || userId === selfId) continue;
    const name = senderDisplayName(user);
    // Name and handle are searched as one text, so either of them can match.
    if (!holdsSought(`${name} ${user.handle ?? ""}`, query)) continue;
    items.push(memberItem(userId, name, user));
  }
  return items;
}

const roleItem = (roleId: string, name: string, color?: string): MentionPickerItem => ({
  key: `role:${roleId}`,
  title: name,
  subtitle: translate("ulmera.middle.composer.mentionRole"),
  color,
  insert: { kind: "roleMention", text: `@${name}`, roleId, color },
});

/**
 * With a handle the text alone says who is meant. Without one, or with an empty one, the name goes
 * in and userId tells whom it stands for.
 */
const memberItem = (userId: string, title: string, user: User): MentionPickerItem =>
  user.handle
    ? {
        key: userId,
        title,
        subtitle: `@${user.handle}`,
        user,
        insert: { kind: "mention", text: `@${user.handle}` },
      }
    : { key: userId, title, user, insert: { kind: "mentionName", text: title, userId } };

/**
 * Filtering comes before the cut, so the limit counts matches only. An empty query matches all
 * commands.
 */
export const slashItems = (
  commands: readonly BotCommand[],
  users: RecordsById<User>,
  query: string,
): SlashPickerItem[] =>
  commands
    .filter(({ name }) => name.startsWith(query.toLowerCase()))
    .slice(0, maxRows)
    .map(({ botUserId, name, description }) => {
      const botId = uuidToString(botUserId);
      // Two bots may have a command of the same name, so the key needs both.
      return { key: `${botId}:${name}`, name, description, bot: recordOf(users, botId) };
    });

export function emojiItems({ searchEntries }: EmojiIndex, query: string): EmojiShortcutItem[] {
  const wanted = query.toLowerCase();
  const items: EmojiShortcutItem[] = [];
  for (const { emoji, searchText } of searchEntries) {
    if (items.length === maxEmoji) break;
    if (!searchText.includes(wanted)) continue;
    // The first word of the search text serves as the label: "smile happy" gives "smile".
    items.push({ key: `${emoji}:${searchText}`, emoji, label: searchText.split(" ", 1)[0] ?? "" });
  }
  return items;
}
