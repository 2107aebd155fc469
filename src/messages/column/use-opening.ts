import { useEffect, useRef, useState } from "react";
import { type UlmeraClient, ulmera } from "@/client/current-client";
import { memberPages, rolesListOf } from "@/derived/chats/participants";
import { agendaLoaded } from "@/derived/events/agenda";
import type { ComposerTarget } from "@/derived/messages/composer-target";
import { pinnedByTimeline } from "@/derived/messages/pinned";
import { useDerived } from "@/lib/store/hooks";
import { SyncPhase } from "@/wire/phases";
import { shownTimelineId } from "./opening";

/**
 * Whether answers are on their way that change what stands around the messages: the pinned ones and
 * the next event make the header taller, the roles give names their colours.
 */
export function isIncomplete(client: UlmeraClient, target: ComposerTarget): boolean {
  const { timelineId, chatId } = target;
  // Without a line nothing comes.
  const isAsked = client.stores.syncPhase.get() !== SyncPhase.Reconnecting;
  if (!isAsked || shownTimelineId.get() !== timelineId) return false;
  const { loading: arePinsLoading, isUnknown } = pinnedByTimeline.get(timelineId) ?? justAsked;
  const listId = rolesListOf(client, chatId);
  const members = (listId !== null && memberPages(client).get(listId)) || justAsked;
  const areRolesComing =
    listId !== null &&
    ((members.loading && members.cursor === null) || !client.stores.chatRoles.has(listId));
  return (arePinsLoading && isUnknown === true) || areRolesComing || !agendaLoaded.get();
}

/** Nothing is noted yet of what was asked in this moment. */
const justAsked = { loading: true, isUnknown: true, cursor: null };

/** Else the messages come without it: people open a chat to read them. */
const longestWaitMs = 150;
/** A list that is there sooner needn't say that it is loading. */
const noticedMs = 300;

/**
 * Messages of a chat that is opened for the first time wait a moment for what belongs to them: nothing
 * moves then under the eyes of somebody who has begun to read. Tells too since when they are seen.
 */
export function useOpening(target: ComposerTarget) {
  const { windows } = ulmera().stores;
  const seenSince = useRef(Number.POSITIVE_INFINITY);
  const [isOver, setOver] = useState(() => !isIncomplete(ulmera(), target));
  const hasMessages = useDerived(() => windows.has(target.timelineId), [windows, target]);
  const isIncompleteNow = useDerived(() => isIncomplete(ulmera(), target), [target]);
  const [isLate, setLate] = useState(false);
  useEffect(() => {
    if (hasMessages) return;
    const timer = setTimeout(() => setLate(true), noticedMs);
    return () => clearTimeout(timer);
  }, [hasMessages]);
  const isAwaited = hasMessages ? isIncompleteNow && !isOver : !isLate;
  useEffect(() => {
    if (!hasMessages) return;
    if (isAwaited) {
      const timer = setTimeout(() => setOver(true), longestWaitMs);
      return () => clearTimeout(timer);
    }
    seenSince.current = Math.min(seenSince.current, performance.now());
    // What comes later is news.
    setOver(true);
  }, [hasMessages, isAwaited]);
  return { seenSince, isAwaited };
}
