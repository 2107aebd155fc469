/*
 * Collects what a tile's edge depends on, lets tileRing choose one line from it, and hands the
 * result to the box as data attributes. Changes in speaking redraw the frame, but its children
 * arrive as the same elements from the parent, so React passes over them. The loudness of a stream
 * goes straight into a CSS variable, and React state changes only when the sound becomes heard or
 * falls silent.
 */
import { type ComponentProps, type ReactNode, useEffect, useRef, useState } from "react";
import { raisedHandsStore } from "@/derived/calls/raised-hands";
import { useRow } from "@/lib/store/hooks";
import type { MediaParticipant } from "@/media/media-room";
import { streamAudioOf } from "@/media/sound-effect";
import { useIsSpeaking, useTracks } from "@/media/use-media-room";
import { isStreamHeard, tileRing } from "./highlight";
import { TileBox } from "./TileBox";
import { useSoundEffect } from "./use-sound-effect";

type Props = ComponentProps<"div"> & {
  participant: MediaParticipant;
  isMaximized: boolean;
  bare: boolean;
  children: ReactNode;
};

/** The ground and the edge of a tile. Who speaks draws these anew, and nothing inside. */
export function TileFrame({ participant, isMaximized, bare, children, ...props }: Props) {
  const isSpeaking = useIsSpeaking(participant);
  const hasSoundEffect = useSoundEffect(participant) !== null;
  const isHandRaised = useRow(raisedHandsStore, participant.identity) === true;
  const glow = useStreamGlow(participant);
  const ring = tileRing({
    isSpeaking,
    hasSoundEffect,
    isMaximized,
    isHandRaised,
    isStreamHeard: glow.isOn,
    isBare: bare,
  });
  // React would write false into a data attribute as text, so undefined is used to leave the
  // attribute out.
  return (
    <TileBox
      ref={glow.ref}
      data-ring={ring}
      data-maximized={isMaximized || undefined}
      data-bare={bare || undefined}
      {...props}
    >
      {children}
    </TileBox>
  );
}

/** Whether the sound of a screen or a program is heard; how loud, the element alone gets to know. */
function useStreamGlow(participant: MediaParticipant) {
  const ref = useRef<HTMLDivElement>(null);
  const [isOn, setOn] = useState(false);
  const level = streamAudioOf(useTracks(participant))?.media?.level;
  useEffect(() => {
    if (!level) return;
    // Kept beside the listener, which would otherwise see an outdated isOn. Levels of 0.01, 0.03,
    // 0.01 and 0.005 give off, on, still on, and off.
    let wasHeard = false;
    const stop = level.listen(() => {
      const loudness = level.get();
      wasHeard = isStreamHeard(loudness, wasHeard);
      setOn(wasHeard);
      ref.current?.style.setProperty("--level", String(Math.min(1, loudness)));
    });
    // Without switching it off here, the glow would outlast a stream that ended, since the effect
    // does nothing when there is no level.
    return () => {
      stop();
      setOn(false);
    };
  }, [level]);
  return { ref, isOn };
}
