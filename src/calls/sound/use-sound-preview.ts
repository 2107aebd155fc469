/*
 * Plays a sound file through an audio element and publishes which one plays and how far it has
 * got. Each component that uses the hook has a SoundPreview of its own, which lasts through its
 * renders and is stopped when it unmounts.
 */
import { useEffect, useState } from "react";
import { useValue } from "@/lib/store/hooks";
import { ValueStore } from "@/lib/store/value-store";

export type SoundPosition = { readonly current: number; readonly duration: number };

const nowhere: SoundPosition = { current: 0, duration: 0 };

type Preview = { readonly playingId: string | null; readonly position: SoundPosition };

/** Plays one sound at a time, to the user alone. */
class SoundPreview {
  readonly state = new ValueStore<Preview>({ playingId: null, position: nowhere });
  #player: HTMLAudioElement | null = null;

  /** Stops the sound when it is the one that plays. Answers whether one has begun. */
  readonly toggle = async (id: string, url: string): Promise<boolean> => {
    const wasPlaying = this.state.get().playingId === id;
    this.stop();
    if (wasPlaying) return false;
    const player = new Audio(url);
    this.#player = player;
    // A replaced player can still fire events or settle its promise; these must not touch the
    // state of its successor.
    const isCurrent = () => this.#player === player;
    const follow = () => {
      const { currentTime: current, duration } = player;
      // The duration is NaN until the metadata is there; 0 stands for unknown.
      const position = { current, duration: Number.isFinite(duration) ? duration : 0 };
      if (isCurrent()) this.state.set({ playingId: id, position });
    };
    const end = () => isCurrent() && this.stop();
    player.ontimeupdate = player.onloadedmetadata = follow;
    player.onended = end;
    this.state.set({ playingId: id, position: nowhere });
    try {
      // Also rejects when stop pauses the player before it has begun. It is no longer the current
      // one then, so end does nothing.
      await player.play();
      return true;
    } catch {
      end();
      return false;
    }
  };

  readonly stop = (): void => {
    this.#player?.pause();
    this.#player = null;
    this.state.set({ playingId: null, position: nowhere });
  };

  readonly seek = (seconds: number): void => {
    if (this.#player) this.#player.currentTime = seconds;
  };
}

export function useSoundPreview() {
  const [preview] = useState(() => new SoundPreview());
  useEffect(() => preview.stop, [preview]);
  const { toggle, seek } = preview;
  return { ...useValue(preview.state), toggle, seek };
}
