import { type Room, RoomEvent } from "livekit-client";

const presses = ["pointerup", "keydown"] as const;

/** Plays what everybody says, and sends with a screen. All of it goes through the room's `context`. */
export function playSounds(room: Room, context: AudioContext): void {
  room
    .on(RoomEvent.TrackSubscribed, (track) => {
      if (track.kind === "audio") track.attach();
    })
    .on(RoomEvent.TrackUnsubscribed, (track) => {
      if (track.kind === "audio") track.detach();
    });
  startWhenAllowed(room, context);
}

/**
 * A page that was just loaded may have to stay silent until somebody presses something in it, or until
 * it has the microphone.
 */
function startWhenAllowed(room: Room, context: AudioContext): void {
  // Where it isn't enough, the next press tries again. The library may take one that sleeps for awake.
  const start = () => {
    if (room.canPlaybackAudio && context.state === "running") return;
    room.startAudio().catch(() => {});
  };
  for (const press of presses) addEventListener(press, start, true);
  room
    .on(RoomEvent.AudioPlaybackStatusChanged, (isPlaying) => {
      // Somebody may have pressed before the room was there to hear it.
      if (!isPlaying && navigator.userActivation.hasBeenActive) start();
    })
    .on(RoomEvent.LocalTrackPublished, start);
  context.addEventListener("statechange", () => {
    if (context.state !== "closed") return;
    for (const press of presses) removeEventListener(press, start, true);
  });
}
