import { useEffect, useState } from "react";
import { type UlmeraClient, ulmera } from "@/client/current-client";
import { memberPages, rolesListOf } from "@/derived/chats/participants";
import type { ComposerTarget } from "@/derived/messages/composer-target";
import { pinnedByTimeline } from "@/derived/messages/pinned";
import { useDerived } from "@/lib/store/hooks";
import { SyncPhase } from "@/wire/phases";
import { shownTimelineId } from "./opening";

/**
 * Whether answers are on their way that change what stands around the messages: the pinned ones make
 * the header taller, the roles give names their colours.
 */
export function isIncomplete(client: UlmeraClient, target: ComposerTarget): boolean {
  const { timelineId, chatId } = target;
  const isAsked = client.stores.syncPhase.get() === SyncPhase.Live;
  if (!isAsked || shownTimelineId.get() !== timelineId) return false;
  const { loading: arePinsLoading, isUnknown } = pinnedByTimeline.get(timelineId) ?? justAsked;
  const listId = rolesListOf(client, chatId);
  const members = (listId !== null && memberPages(client).get(listId)) || justAsked;
  return (
    (arePinsLoading && isUnknown === true) ||
    (listId !== null && members.loading && members.cursor === null)
  );
}

/** Nothing is noted yet of what was asked in this moment. */
const justAsked = { loading: true, isUnknown: true, cursor: null };

/** Else the messages come without it: people open a chat to read them. */
const longestWaitMs = 150;

/**
 * Messages of a chat that is opened for the first time wait a moment for what belongs to them: nothing
 * moves then under the eyes of somebody who has begun to read.
 */
export function useOpening(target: ComposerTarget) {
  const [openedAt] = useState(() => performance.now());
  const [isOver, setOver] = useState(() => !isIncomplete(ulmera(), target));
  const isAwaited = useDerived(() => isIncomplete(ulmera(), target), [target]) && !isOver;
  useEffect(() => {
    // What comes later is news.
    if (!isAwaited) setOver(true);
    const timer = setTimeout(() => setOver(true), longestWaitMs);
    return () => clearTimeout(timer);
  }, [isAwaited]);
  return { openedAt, isAwaited };
}
