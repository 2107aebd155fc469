import { type Room, RoomEvent } from "livekit-client";

const presses = ["pointerup", "keydown"] as const;

/**
 * Plays what everybody says and sends with a screen. A page that was just loaded may have to stay
 * silent until somebody presses something in it, and the sound of its own microphone waits as well.
 */
export function playSounds(room: Room): void {
  const start = () => {
    if (!room.canPlaybackAudio) room.startAudio().catch(() => {}); // The next press tries again.
  };
  const stopWaiting = () => {
    for (const press of presses) removeEventListener(press, start, true);
  };
  room
    .on(RoomEvent.TrackSubscribed, (track) => {
      if (track.kind === "audio") track.attach();
    })
    .on(RoomEvent.TrackUnsubscribed, (track) => {
      if (track.kind === "audio") track.detach();
    })
    .on(RoomEvent.Connected, () => {
      for (const press of presses) addEventListener(press, start, true);
    })
    .on(RoomEvent.Disconnected, stopWaiting);
}
