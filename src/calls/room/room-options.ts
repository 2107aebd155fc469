import type { MediaPolicy } from "@proto/ulmera/v1/domain/call_pb";
import type { RoomOptions } from "livekit-client";
import { DEGRADATION_NAMES, filled, VIDEO_CODEC_NAMES } from "@/media/media-names";

/** How the policy of a call wants a camera to be captured and sent. */
export function roomOptionsFromPolicy(policy: MediaPolicy | null): RoomOptions {
  const options = { adaptiveStream: true, dynacast: true };
  const camera = policy?.camera;
  if (!camera) return options;
  const { width, height, fps, maxBitrateBps, codec, simulcast, degradation } = camera;
  return {
    ...options,
    videoCaptureDefaults: { resolution: { width, height, frameRate: fps } },
    publishDefaults: filled({
      videoEncoding: { maxBitrate: maxBitrateBps, maxFramerate: fps },
      videoCodec: VIDEO_CODEC_NAMES[codec],
      simulcast,
      degradationPreference: DEGRADATION_NAMES[degradation],
    }),
  };
}

/** How every media room is made, whoever is in it. */
export const callRoomOptions = (policy: MediaPolicy | null): RoomOptions => ({
  ...roomOptionsFromPolicy(policy),
  // The service passes everything on to everybody, whatever of it is in sight.
  adaptiveStream: false,
  dynacast: false,
  // The service has one connection for each direction.
  singlePeerConnection: false,
  // Somebody may be asked whether to leave the page, and stay: only `pagehide` is sure.
  disconnectOnPageLeave: false,
});
