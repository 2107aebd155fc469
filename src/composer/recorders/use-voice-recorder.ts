import { useEffect, useRef, useState } from "react";
import { noteUnsavedWork } from "@/lib/unsaved-work";
import { useEndAtCall } from "./use-end-at-call";
import { type VoiceDraft, VoiceRecording } from "./voice-recording";

const ringSpread = 20;

type Options = {
  /** What the message is recorded for. It ends when something else is shown, or nothing. */
  owner: string;
  /** Gets the recording with the owner that it began for, whatever is on screen by then. */
  onRecorded: (owner: string, draft: VoiceDraft) => void;
};

/** The microphone of a composer; at most one recording at a time. */
export function useVoiceRecorder({ owner, onRecorded }: Options) {
  const [durationMs, setDurationMs] = useState<number | null>(null);
  const recording = useRef<VoiceRecording | null>(null);
  /** An element that shows with a ring how loud it is. */
  const ringRef = useRef<HTMLButtonElement>(null);
  const newest = useRef(onRecorded);
  useEffect(() => {
    newest.current = onRecorded;
  });

  const start = () => {
    if (recording.current) return;
    // From now on: somebody may speak before the clock runs.
    const isSafe = noteUnsavedWork(() => true);
    recording.current = new VoiceRecording({
      onStart: () => setDurationMs(0),
      onClock: setDurationMs,
      onLevel: (level) => drawRing(ringRef.current, level),
      onEnd: (draft) => {
        recording.current = null;
        drawRing(ringRef.current, 0);
        setDurationMs(null);
        if (draft) newest.current(owner, draft);
        isSafe();
      },
    });
  };
  const stop = () => recording.current?.stop();
  const cancel = () => recording.current?.cancel();

  useEndAtCall(stop);
  // biome-ignore lint/correctness/useExhaustiveDependencies: ends when its owner leaves the screen
  useEffect(() => () => recording.current?.stop(), [owner]);

  return {
    isRecording: durationMs !== null,
    durationMs: durationMs ?? 0,
    ringRef,
    start,
    stop,
    cancel,
  };
}

/** Written past React: it changes with every frame. */
function drawRing(element: HTMLElement | null, level: number): void {
  if (!element) return;
  const spread = Math.round(level * ringSpread);
  element.style.boxShadow = spread > 0 ? `0 0 0 ${spread}px hsl(var(--foreground) / 0.12)` : "";
}
