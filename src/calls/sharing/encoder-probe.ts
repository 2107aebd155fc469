import type { MediaPolicy, ScreenTierPolicy } from "@proto/ulmera/v1/domain/call_pb";

/** How well this computer encodes: by its hardware, smoothly, somehow, not at all, or unknown. */
export type EncoderCapability = "hw" | "smooth" | "sw" | "no" | "err";

const ENCODER_PROBE_CODECS = [
  ["vp8", "video/VP8"],
  ["vp9", "video/VP9"],
  ["av1", "video/AV1"],
  ["h264", "video/H264"],
] as const;

async function capabilityOf(
  contentType: string,
  { width, height, fps, maxBitrateBps }: ScreenTierPolicy,
): Promise<EncoderCapability> {
  try {
    const info = await navigator.mediaCapabilities.encodingInfo({
      type: "webrtc",
      video: { contentType, width, height, framerate: fps, bitrate: maxBitrateBps },
    });
    if (!info.supported) return "no";
    if (info.powerEfficient) return "hw";
    return info.smooth ? "smooth" : "sw";
  } catch {
    return "err";
  }
}

/** What the browser says of each codec in each quality: "cap_vp9_1080p30" → "hw". One at a time. */
export async function probeEncoderCapabilities(
  policy: MediaPolicy | null | undefined,
): Promise<Record<string, EncoderCapability>> {
  const capabilities: Record<string, EncoderCapability> = {};
  if (!policy || !("mediaCapabilities" in navigator)) return capabilities;
  for (const tier of policy.screen) {
    for (const [codec, contentType] of ENCODER_PROBE_CODECS) {
      const key = `cap_${codec}_${tier.height}p${tier.fps}`;
      capabilities[key] = await capabilityOf(contentType, tier);
    }
  }
  return capabilities;
}
