import type { MessageInitShape } from "@bufbuild/protobuf";
import {
  DegradationPreference,
  type MediaPolicySchema,
  type ScreenTierPolicySchema,
  StreamTier,
  VideoCodec,
} from "@proto/ulmera/v1/domain/call_pb";

type Size = readonly [width: number, height: number, fps: number, maxBitrateBps: number];

const sized = ([width, height, fps, maxBitrateBps]: Size) => ({
  width,
  height,
  fps,
  maxBitrateBps,
});

/** A shared screen: text stays sharp, and a smaller picture goes out beside it for slow lines. */
const screen = (
  tier: StreamTier,
  size: Size,
  ...layers: Size[]
): MessageInitShape<typeof ScreenTierPolicySchema> => ({
  tier,
  ...sized(size),
  codec: VideoCodec.VP8,
  simulcast: layers.length > 0,
  simulcastLayers: layers.map(sized),
  degradation: DegradationPreference.MAINTAIN_RESOLUTION,
});

const small: Size = [1280, 720, 5, 400_000];

/** How calls are captured and encoded: good on a laptop and an ordinary line. */
export const mediaPolicy: MessageInitShape<typeof MediaPolicySchema> = {
  camera: {
    ...sized([1280, 720, 30, 1_700_000]),
    codec: VideoCodec.VP8,
    simulcast: true,
    degradation: DegradationPreference.BALANCED,
  },
  screen: [
    screen(StreamTier.BASIC, [1280, 720, 15, 1_000_000]),
    screen(StreamTier.STANDARD, [1920, 1080, 30, 3_000_000], small),
    screen(StreamTier.HIGH, [1920, 1080, 60, 5_000_000], small),
    screen(StreamTier.ULTRA, [2560, 1440, 60, 8_000_000], small),
  ],
  defaultScreen: StreamTier.STANDARD,
};
