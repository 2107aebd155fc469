import {
  type MediaPolicy,
  type ScreenTierPolicy,
  type StreamTier,
  VideoCodec,
} from "@proto/ulmera/v1/domain/call_pb";
import { useEffect } from "react";
import { type LocalMediaParticipant, trackOf } from "@/media/media-room";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { probeEncoderCapabilities } from "./encoder-probe";
import { findScreenTier, nextLowerScreenTier } from "./screen-tiers";

const CPU_STEP_DOWN_TICKS = 5;
const CPU_STEP_DOWN_INTERVAL_MS = 1000;

/** Counts the ticks in a row at which the processor held the encoder back. */
export function cpuStepDownTick(
  count: number,
  reason: string | undefined,
): { count: number; isTooMuch: boolean } {
  const next = reason === "cpu" ? count + 1 : 0;
  const isTooMuch = next === CPU_STEP_DOWN_TICKS;
  return { count: isTooMuch ? 0 : next, isTooMuch };
}

type OutboundVideo = { qualityLimitationReason?: string; encoderImplementation?: string };

function outboundOf(report: RTCStatsReport): OutboundVideo | undefined {
  for (const entry of report.values()) if (entry.type === "outbound-rtp") return entry;
}

async function reportEncoder(
  policy: MediaPolicy | null,
  tier: StreamTier,
  encoderImplementation: string,
): Promise<void> {
  const capabilities = await probeEncoderCapabilities(policy);
  const codec = findScreenTier(policy, tier)?.codec ?? VideoCodec.UNSPECIFIED;
  const attributes = { tier, codec, encoderImplementation, ...capabilities };
  appTelemetry.event("calls.stream.encoder", attributes);
}

type Watched = {
  participant: LocalMediaParticipant | undefined;
  /** A screen is shared. */
  isActive: boolean;
  policy: MediaPolicy | null;
  tier: StreamTier;
  /** Has to stay the same function: another one begins to count anew. */
  onStepDown: (lower: ScreenTierPolicy) => void;
};

/** Proposes the next lower quality when the processor can't keep up with the shared screen. */
export function useCpuStepDown({ participant, isActive, policy, tier, onStepDown }: Watched): void {
  useEffect(() => {
    if (!isActive || !participant) return;
    let isOver = false;
    let count = 0;
    let reportedSid: string | undefined;
    const look = async () => {
      const track = trackOf(participant, "screen_share");
      const report = await track?.media?.statistics();
      if (!track || !report || isOver) return;
      const { qualityLimitationReason, encoderImplementation } = outboundOf(report) ?? {};
      if (encoderImplementation && track.sid && track.sid !== reportedSid) {
        reportedSid = track.sid;
        void reportEncoder(policy, tier, encoderImplementation);
      }
      const tick = cpuStepDownTick(count, qualityLimitationReason);
      count = tick.count;
      const lower = tick.isTooMuch && policy ? nextLowerScreenTier(policy, tier) : undefined;
      if (lower) onStepDown(lower);
    };
    // A report that can't be had is a tick that counts nothing.
    const timer = setInterval(() => void look().catch(() => {}), CPU_STEP_DOWN_INTERVAL_MS);
    return () => {
      isOver = true;
      clearInterval(timer);
    };
  }, [participant, isActive, policy, tier, onStepDown]);
}
