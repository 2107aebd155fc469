/*
 * Gathers what decides the tiles of a call and hands it to callTiles, or to enteringTiles while
 * the room has no participants yet. The view in full is kept as an identity, not as a participant,
 * and looked up again on each render. It ends when that person leaves, when their picture stays
 * away for too long, on Escape or by a second toggle.
 */
import { useCallback, useEffect, useMemo, useState } from "react";
import { ulmeraOrNull } from "@/client/current-client";
import { accentStreamsStore, hideSelfStore } from "@/derived/calls/preferences";
import { isSameList } from "@/lib/same";
import { useDerived, useValue } from "@/lib/store/hooks";
import { ValueStore } from "@/lib/store/value-store";
import { isSending, type MediaParticipant } from "@/media/media-room";
import { useParticipants } from "@/media/use-media-room";
import { useEscape } from "@/ui/history/escape";
import { callTiles, enteringTiles } from "./call-tiles";
import { useMissing } from "./use-missing";
import { useRoster } from "./use-roster";

/** Who changes the shared window has no picture for a moment: the view in full waits for it. */
const pictureGapMs = 2000;

const hasPicture = (participant: MediaParticipant) =>
  isSending(participant, "camera") || isSending(participant, "screen_share");

/** Whom the user looks at in full, for as long as they are there with a picture. */
function useMaximized(participants: readonly MediaParticipant[]) {
  const [identity, setIdentity] = useState<string | null>(null);
  const maximized = participants.find((each) => each.identity === identity);
  // Setting state while rendering makes React render again at once. Without it the identity would
  // linger, and whoever left would be in full again on coming back.
  if (identity !== null && !maximized) setIdentity(null);
  const isWithoutPicture = useDerived(
    () => maximized !== undefined && !hasPicture(maximized),
    [maximized],
  );
  useEffect(() => {
    if (!isWithoutPicture) return;
    // A picture that returns in time flips isWithoutPicture, and the cleanup below then cancels
    // this timer.
    const timer = setTimeout(() => setIdentity(null), pictureGapMs);
    return () => clearTimeout(timer);
  }, [isWithoutPicture]);
  const toggle = useCallback(
    (wanted: string) => {
      // A wish for somebody who is absent or sends no picture is ignored, since the timer above
      // would soon end such a view anyway.
      const participant = participants.find((each) => each.identity === wanted);
      if (!participant || !hasPicture(participant)) return;
      setIdentity((current) => (current === wanted ? null : wanted));
    },
    [participants],
  );
  useEscape("chat", maximized !== undefined, () => setIdentity(null));
  return { maximized, toggle };
}

/**
 * Read when there is no client, so that useValue has a store on every render; its null keeps the
 * entering tiles from being chosen.
 */
const nobody = new ValueStore(null);

/** Everybody in the call, where the user wants them. */
export function useCallTiles(callId: string | null, chatId: string | null) {
  const participants = useParticipants();
  const { maximized, toggle } = useMaximized(participants);
  const hidesSelf = useValue(hideSelfStore);
  const accentsStreams = useValue(accentStreamsStore);
  const sharing = useDerived(
    () => participants.filter((participant) => isSending(participant, "screen_share")),
    [participants],
    isSameList,
  );
  // Only members hear who leaves: whoever came by a link would wait for everybody for ever.
  const missing = useMissing(chatId === null ? null : callId, participants);
  const selfId = useValue(ulmeraOrNull()?.stores.selfId ?? nobody);
  const listed = useRoster(callId);
  const tiles = useMemo(() => {
    if (participants.length === 0 && selfId) {
      return enteringTiles(selfId, listed, { hidesSelf, accentsStreams });
    }
    // Without an accent callTiles must get null, not an empty set: an empty set would count
    // everybody as not sharing and move them all into the strip.
    const isAccented = accentsStreams && sharing.length > 0;
    return callTiles(participants, {
      maximized,
      hidesSelf,
      sharing: isAccented ? new Set(sharing.map(({ identity }) => identity)) : null,
      missing,
    });
  }, [participants, selfId, listed, maximized, hidesSelf, accentsStreams, sharing, missing]);
  return { tiles, isMaximized: maximized !== undefined, toggleMaximize: toggle };
}
