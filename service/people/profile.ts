/*
 * Handles the calls by which people change what others see of them. The changing calls check the
 * request, take the person's record and store an altered copy through `saveUser`, which also tells
 * those who know the person. A refusal is thrown before that step, so nobody hears of a change
 * that failed.
 */
import { PresenceMode } from "@proto/ulmera/v1/domain/user_pb";
import type { UserService } from "@proto/ulmera/v1/rpc/user_pb";
import { requireMember } from "../chats/access";
import { idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { invalid } from "../core/refusals";
import { nameOf, textOf } from "../core/texts";
import { isOneEmoji } from "../messages/emoji";
import { pictureAfter } from "../records/file-refs";
import { endAt } from "./endings";
import { changeHandle, judgeHandle } from "./handles";
import { requireMe, saveUser } from "./peers";

export const NAME = 64;
export const BIO = 140;
const STATUS = 64;

const modes = new Set([PresenceMode.AUTO, PresenceMode.AWAY, PresenceMode.DND]);

/** What a person shows of themselves to others. */
export const profileMethods: Handlers<typeof UserService> = {
  updateProfile({ tx, me }, { displayName, bio, avatarFile }) {
    const user = requireMe(tx, me);
    const changed = {
      ...user,
      displayName: displayName === undefined ? user.displayName : nameOf(displayName, NAME),
      bio: bio === undefined ? user.bio : textOf(bio, BIO),
      avatarFileId: pictureAfter(tx, avatarFile, user.avatarFileId),
    };
    return { me: saveUser(tx, changed) };
  },

  setHandle({ tx, me }, { handle }) {
    // An empty handle is how a chat gives its own up; a person can't.
    if (!handle) throw invalid("people keep a handle");
    const user = requireMe(tx, me);
    // It is given the person as they still are, with the old handle, so it has to come before the
    // save.
    changeHandle(tx, user, handle);
    return { me: saveUser(tx, { ...user, handle }) };
  },

  checkHandle({ tx, me }, { handle, chatId, forNewChat }) {
    if (forNewChat) return judgeHandle(tx, handle);
    // The holder is passed along, so that their own handle isn't held against them.
    if (!idText(chatId)) return judgeHandle(tx, handle, requireMe(tx, me));
    return judgeHandle(tx, handle, requireMember(tx, idText(chatId), me));
  },

  setPresence({ tx, me }, { mode, untilMs }) {
    if (!modes.has(mode)) throw invalid("no such presence mode");
    // AUTO is where an ending leads, so it gets none of its own: the time sent is replaced by 0.
    endAt(tx, me, "presence", mode === PresenceMode.AUTO ? 0n : untilMs);
    return { me: saveUser(tx, { ...requireMe(tx, me), presenceMode: mode }) };
  },

  setCustomStatus({ tx, me }, request) {
    const statusEmoji = request.emoji.trim();
    // It stands beside the name, where words would pass for a title.
    if (statusEmoji && !isOneEmoji(statusEmoji)) throw invalid("a status has a single emoji");
    const statusText = textOf(request.text, STATUS);
    // A cleared status has nothing to end: with both parts empty, even a given time becomes 0.
    const expiresAtMs = statusEmoji || statusText ? request.expiresAtMs : 0n;
    endAt(tx, me, "status", expiresAtMs);
    // 0n is falsy, so a status without an end leaves the field unset.
    const statusExpiresAtMs = expiresAtMs || undefined;
    const user = requireMe(tx, me);
    return { me: saveUser(tx, { ...user, statusEmoji, statusText, statusExpiresAtMs }) };
  },
};
