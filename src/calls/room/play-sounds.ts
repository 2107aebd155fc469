import { type Room, RoomEvent } from "livekit-client";

const presses = ["pointerup", "keydown"] as const;

/** Plays what everybody says, and sends with a screen. */
export function playSounds(room: Room): void {
  room
    .on(RoomEvent.TrackSubscribed, (track) => {
      if (track.kind === "audio") track.attach();
    })
    .on(RoomEvent.TrackUnsubscribed, (track) => {
      if (track.kind === "audio") track.detach();
    });
  startWithFirstPress(room);
}

/**
 * A page that was just loaded may have to stay silent until somebody presses something in it, and the
 * sound of its own microphone waits as well.
 */
function startWithFirstPress(room: Room): void {
  // Where it isn't enough, the next press tries again.
  const start = () => void room.startAudio().catch(() => {});
  const stopWaiting = () => {
    for (const press of presses) removeEventListener(press, start, true);
  };
  room
    .on(RoomEvent.AudioPlaybackStatusChanged, (isPlaying) => {
      stopWaiting();
      if (isPlaying) return;
      for (const press of presses) addEventListener(press, start, true);
      // Somebody may have pressed before the room was there to hear it.
      if (navigator.userActivation.hasBeenActive) start();
    })
    .on(RoomEvent.Disconnected, stopWaiting);
}
