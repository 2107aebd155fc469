/*
 * Works out the line under a chat's name and keeps it current for the component that shows it. The
 * first fitting answer wins: someone typing, then for chats without a direct peer the general
 * subtitle, then for a direct peer an activity, and last the time they were seen with their custom
 * status. The functions read the stores themselves, and `useDerived` runs them with `isSameRecord`
 * as the comparison of results.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { ulmera } from "@/client/current-client";
import { translate } from "@/i18n/i18n";
import { isSameRecord } from "@/lib/same";
import { useDerived } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { chatSubtitle, dmPeerId } from "@/text/chat-names";
import { displayNameOr } from "@/text/names";
import { activeCustomStatus, lastSeenText } from "@/text/presence";
import { recordOf } from "@/text/records";

export type Subtitle = {
  readonly text: string;
  /** Somebody is there, or writing. */
  readonly isLive: boolean;
};

/**
 * "Ann Lee" gives "Ann". An empty name gives an empty string.
 */
const firstName = (name: string): string => name.split(/\s/)[0] ?? "";

/** Who writes in a timeline right now; empty when nobody does. */
function typingText(timelineId: string, isDirect: boolean): string {
  const { stores } = ulmera();
  const selfId = stores.selfId.get();
  const now = Date.now();
  // The user's own typing is left out, and so are entries past their expiry that still sit in the
  // store.
  const typers = (stores.typing.get(timelineId) ?? []).filter(
    ({ userId, expiresAtMs }) => userId !== selfId && expiresAtMs > now,
  );
  const [first] = typers;
  if (!first) return "";
  // With only one other person in the chat, a name would add nothing.
  if (isDirect) return translate("ulmera.middle.column.typing");
  const name = firstName(displayNameOr(stores.users.get(first.userId), ""));
  // Those besides the one named: three typers give the first one's name and a count of 2.
  const count = typers.length - 1;
  return count === 0
    ? translate("ulmera.middle.column.typingNamed", { name })
    : translate("ulmera.middle.column.typingMany", { name, count });
}

function subtitleOf(chat: Chat, timelineId: string): Subtitle {
  const { stores } = ulmera();
  const selfId = stores.selfId.get();
  // Null when the chat isn't a direct one; the typing text and the branch below both depend on
  // that.
  const peerId = dmPeerId(chat, selfId);
  const presence = recordOf(stores.presence, peerId);
  const isOnline = presence?.isOnline ?? false;
  const typing = typingText(timelineId, peerId !== null);
  if (typing) return { text: typing, isLive: true };
  if (peerId === null) return { text: chatSubtitle(chat, stores.users, selfId), isLive: false };
  // Nobody was seen lately.
  if (stores.users.get(peerId)?.deleted) return { text: "", isLive: false };
  // Only the first activity is looked at. It takes the place of last seen and status, but the line
  // is live only if the peer is online.
  const [activity] = presence?.activities ?? [];
  if (activity?.name) {
    const text = translate("ulmera.middle.column.playing", { name: activity.name });
    return { text, isLive: isOnline };
  }
  // Reading the minute clock instead of `Date.now()` ties the line to a store, so a status can
  // lapse without any other change.
  const status = activeCustomStatus(stores.users.get(peerId), minuteClock.get());
  // Empty parts are dropped before joining, so the dot appears only between two texts, and with
  // neither the line is empty.
  const parts = [lastSeenText(presence), status?.text];
  return { text: parts.filter(Boolean).join(" · "), isLive: isOnline };
}

/** The line under the name of an open chat: who writes, when the other was seen, or what it is. */
export const useSubtitle = (chat: Chat, timelineId: string): Subtitle =>
  useDerived(() => subtitleOf(chat, timelineId), [chat, timelineId], isSameRecord);
