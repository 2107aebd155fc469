import type { ScreenTierPolicy, SimulcastLayerPolicy } from "@proto/ulmera/v1/domain/call_pb";
import { distributionMode } from "@/identity/public-config";
import { DEGRADATION_NAMES, filled, VIDEO_CODEC_NAMES } from "@/media/media-names";
import type { CaptureOptions, PublishOptions } from "@/media/media-room";

/** At work people read what is shared, so every line counts; elsewhere it is films and games. */
const isForReading = () => distributionMode.get() === "b2b";

/** The sound as it is: what helps a voice spoils music. */
export const SCREEN_CAPTURE_AUDIO = {
  echoCancellation: false,
  noiseSuppression: false,
  autoGainControl: false,
  voiceIsolation: false,
  channelCount: 2,
  sampleRate: 48_000,
  sampleSize: 16,
} as const;

/** The sound of a stream: stereo, without pauses and repetitions that are meant for speech. */
export const SCREEN_SHARE_AUDIO_PUBLISH = {
  audioPreset: { maxBitrate: 128_000 },
  dtx: false,
  red: false,
  forceStereo: true,
} as const satisfies PublishOptions;

export const screenDegradation = ({
  degradation,
}: ScreenTierPolicy): RTCDegradationPreference | undefined =>
  isForReading() ? "maintain-resolution" : DEGRADATION_NAMES[degradation];

/** What is asked of the browser when somebody shares a screen. */
export function screenCaptureOptions(tier: ScreenTierPolicy | undefined): CaptureOptions {
  const options = {
    audio: SCREEN_CAPTURE_AUDIO,
    contentHint: isForReading() ? "detail" : "motion",
  } as const;
  if (!tier) return options;
  const { width, height, fps } = tier;
  return { ...options, resolution: { width, height, frameRate: fps } };
}

type VideoPreset = NonNullable<PublishOptions["screenShareSimulcastLayers"]>[number];

function videoPreset({ width, height, maxBitrateBps, fps }: SimulcastLayerPolicy): VideoPreset {
  const encoding = { maxBitrate: maxBitrateBps, maxFramerate: fps };
  return { width, height, encoding, resolution: { width, height, frameRate: fps } };
}

/** How a share is sent. Without a tier: how the sound of a stream is sent. */
export function screenSharePublishOptions(tier: ScreenTierPolicy | undefined): PublishOptions {
  if (!tier) return { ...SCREEN_SHARE_AUDIO_PUBLISH };
  const { maxBitrateBps, fps, codec, simulcast, simulcastLayers } = tier;
  return filled({
    ...SCREEN_SHARE_AUDIO_PUBLISH,
    screenShareEncoding: { maxBitrate: maxBitrateBps, maxFramerate: fps },
    videoCodec: VIDEO_CODEC_NAMES[codec],
    simulcast,
    screenShareSimulcastLayers: simulcastLayers.length
      ? simulcastLayers.map(videoPreset)
      : undefined,
    degradationPreference: screenDegradation(tier),
    backupCodec: false,
  });
}
