import { DegradationPreference, VideoCodec } from "@proto/ulmera/v1/domain/call_pb";

/** What browsers and the media library call the codecs; an unspecified one has no name. */
export const VIDEO_CODEC_NAMES = {
  [VideoCodec.UNSPECIFIED]: undefined,
  [VideoCodec.VP8]: "vp8",
  [VideoCodec.H264]: "h264",
  [VideoCodec.VP9]: "vp9",
  [VideoCodec.AV1]: "av1",
} as const;

/** What an encoder gives up last; an unspecified preference has no name. */
export const DEGRADATION_NAMES = {
  [DegradationPreference.UNSPECIFIED]: undefined,
  [DegradationPreference.BALANCED]: "balanced",
  [DegradationPreference.MAINTAIN_FRAMERATE]: "maintain-framerate",
  [DegradationPreference.MAINTAIN_RESOLUTION]: "maintain-resolution",
} as const;

type Filled<Options> = { [Name in keyof Options]?: Exclude<Options[Name], undefined> };

/** The options that have a value: for the media library an empty one is a choice too. */
export const filled = <Options extends object>(options: Options): Filled<Options> =>
  Object.fromEntries(
    Object.entries(options).filter(([, value]) => value !== undefined),
  ) as Filled<Options>;
