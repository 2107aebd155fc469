import type { MediaPolicy, ScreenTierPolicy, StreamTier } from "@proto/ulmera/v1/domain/call_pb";
import type { TrackMedia } from "@/media/media-room";
import { screenDegradation } from "./screen-options";

/** The qualities in which a screen can be shared come with the call: this page has none of its own. */

export const findScreenTier = (
  policy: MediaPolicy | null | undefined,
  tier: StreamTier,
): ScreenTierPolicy | undefined => policy?.screen.find((one) => one.tier === tier);

export function nextLowerScreenTier(
  { screen }: MediaPolicy,
  tier: StreamTier,
): ScreenTierPolicy | undefined {
  const index = screen.findIndex((one) => one.tier === tier);
  return index > 0 ? screen[index - 1] : undefined;
}

/** "1080p · 30 fps". */
export const formatScreenTier = ({ height, fps }: ScreenTierPolicy): string =>
  `${height}p · ${fps} fps`;

/**
 * What the encodings of a running share become at another tier. There may be fewer than the tier has
 * layers: the highest always carries the tier itself. There may be more: the lowest rest then.
 */
export function alignScreenEncodings(
  encodings: readonly RTCRtpEncodingParameters[],
  tier: ScreenTierPolicy,
): RTCRtpEncodingParameters[] {
  const layers = [...tier.simulcastLayers, tier];
  const shift = layers.length - encodings.length;
  return encodings.map((encoding, index) => {
    const layer = layers[index + shift];
    if (!layer) return { ...encoding, active: false };
    return {
      ...encoding,
      active: true,
      maxBitrate: layer.maxBitrateBps,
      maxFramerate: layer.fps,
      scaleResolutionDownBy: Math.max(1, tier.height / layer.height),
    };
  });
}

/** Goes on in another quality. Nothing is published anew, so nobody's picture stops. */
export async function applyScreenTier(track: TrackMedia, tier: ScreenTierPolicy): Promise<void> {
  const { sender, mediaStreamTrack } = track;
  if (sender) {
    const parameters = sender.getParameters();
    parameters.encodings = alignScreenEncodings(parameters.encodings, tier);
    const degradation = screenDegradation(tier);
    if (degradation) parameters.degradationPreference = degradation;
    await sender.setParameters(parameters);
  }
  const { width, height, fps } = tier;
  await mediaStreamTrack.applyConstraints({ width, height, frameRate: fps });
}
