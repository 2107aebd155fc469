/*
 * Turns what happens in a media room into telemetry: events, captured errors, a state for reports
 * and an operation that spans each attempt to connect. observeCallRoom subscribes to the room,
 * plays its current state through the same path as later changes, and starts the media sampling.
 * The function it returns undoes all of this.
 */
import type { Unsubscribe } from "@/lib/store/value-store";
import {
  disconnectReasons,
  isSending,
  type MediaParticipant,
  type MediaRoom,
  type MediaRoomEvent,
  type MediaRoomState,
} from "@/media/media-room";
import { appTelemetry } from "@/telemetry/app-telemetry";
import type { OperationHandle } from "@/telemetry/operations";
import { startMediaSampling } from "./media-sampling";

/**
 * The room's list includes the local participant, who must not be counted among the others.
 */
const othersIn = ({ participants }: MediaRoom): readonly MediaParticipant[] =>
  participants.get().filter(({ isLocal }) => !isLocal);

/**
 * These states count as one attempt, so passing from signalReconnecting to reconnecting doesn't
 * open a second operation.
 */
const isOnTheWay = (state: MediaRoomState) =>
  state === "connecting" || state === "reconnecting" || state === "signalReconnecting";

/** What a report of an error says of the call. */
const snapshotOf = (room: MediaRoom, callId: string | null) => ({
  callId,
  state: room.state.get(),
  participants: othersIn(room).length,
  local: {
    identity: room.local.identity,
    microphone: isSending(room.local, "microphone"),
    camera: isSending(room.local, "camera"),
    screen: isSending(room.local, "screen_share"),
  },
  remote: othersIn(room).map(({ identity, quality, tracks }) => ({
    id: identity,
    quality: quality.get(),
    tracks: tracks.get().map((track) => ({
      id: track.sid,
      kind: track.kind,
      source: track.source,
      muted: track.isMuted,
      subscribed: track.isSubscribed,
    })),
  })),
});

/** Leaves out by itself whom the user talks to: only numbers and ids are recorded. */
export function observeCallRoom(room: MediaRoom, callId: string | null): Unsubscribe {
  const call = { callId: callId ?? "" };
  /** Runs while the room looks for its line. */
  let connecting: OperationHandle | null = null;

  // Does nothing when no attempt is open. Forgetting the handle ensures that a disconnect followed
  // by the release ends the operation only once.
  const endConnecting = (error?: unknown) => {
    connecting?.end(error);
    connecting = null;
  };
  const followState = (state: MediaRoomState) => {
    appTelemetry.event("calls.connection", { ...call, state });
    if (isOnTheWay(state)) {
      // Keeps the state that opened the attempt; later ones on the way only report progress.
      connecting ??= appTelemetry.operation("calls.connect", { ...call, state });
      connecting.progress();
    } else if (state === "connected") endConnecting();
  };
  const follow = (event: MediaRoomEvent) => {
    switch (event.type) {
      case "stateChanged":
        followState(event.state);
        break;
      case "disconnected": {
        // -1 stands for a reason that wasn't given.
        const reason = event.reason ?? -1;
        appTelemetry.event("calls.disconnected", { ...call, reason });
        // An attempt that the user broke off ends as cancelled, not as failed. If the line was
        // already up, no operation is open and this has no effect.
        endConnecting(
          reason === disconnectReasons.clientInitiated
            ? cancelled()
            : new Error(`Call connection failed (${reason})`),
        );
        break;
      }
      case "qualityChanged": {
        const { identity: participantId, quality } = event.participant;
        appTelemetry.event("calls.quality", { ...call, participantId, quality: quality.get() });
        break;
      }
      case "deviceFailed":
        appTelemetry.capture(event.error, {
          handled: true,
          groupKey: "calls.device",
          state: { callId },
        });
        break;
      case "subscriptionFailed": {
        const { trackSid: trackId, participant } = event;
        const reason = event.reason ?? -1;
        const track = { trackId, participantId: participant.identity };
        appTelemetry.event("calls.track.subscription.failed", { ...call, ...track, reason });
        // Besides the event, an error is captured, under one group key for all such failures
        // whatever their reason.
        appTelemetry.capture(new Error(`Track subscription failed (${reason})`), {
          handled: true,
          groupKey: "calls.track.subscription",
          state: { callId, ...track },
        });
        break;
      }
      case "tracksChanged":
        appTelemetry.event("calls.tracks.changed", {
          ...call,
          localTracks: room.local.tracks.get().length,
          participants: othersIn(room).length,
        });
        break;
    }
  };

  // Passed as a function, so that each call reads the room afresh.
  const forgetState = appTelemetry.state("calls.room", () => snapshotOf(room, callId));
  const stopListening = room.listen(follow);
  const state = room.state.get();
  appTelemetry.event("calls.room.observed", { ...call, state });
  // The room may have begun to connect before anybody listened; without this call that attempt
  // would have no operation until the next change.
  followState(state);
  const stopSampling = startMediaSampling(room, callId);
  return () => {
    stopSampling();
    // Closes an attempt that is still open when the observer goes away.
    endConnecting(cancelled());
    forgetState();
    stopListening();
    appTelemetry.event("calls.room.released", call);
  };
}

const cancelled = () => new DOMException("The user left the call", "AbortError");
