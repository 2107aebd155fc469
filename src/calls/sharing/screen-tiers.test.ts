/*
 * Checks how a tier of the policy turns into capture options, publish options and encodings, and
 * how a running share moves between tiers. Two tiers, one bare and one with all fields set, serve
 * nearly all the tests. Senders, tracks and the browser's encoder query are plain objects here, so
 * the results rest on the code alone and not on a real connection.
 */
import { create } from "@bufbuild/protobuf";
import {
  DegradationPreference,
  MediaPolicySchema,
  ScreenTierPolicySchema,
  StreamTier,
  VideoCodec,
} from "@proto/ulmera/v1/domain/call_pb";
import { afterEach, expect, test, vi } from "vitest";
import { distributionMode } from "@/identity/public-config";
import type { TrackMedia } from "@/media/media-room";
import { probeEncoderCapabilities } from "./encoder-probe";
import { screenCaptureOptions, screenSharePublishOptions } from "./screen-options";
import { alignScreenEncodings, applyScreenTier, nextLowerScreenTier } from "./screen-tiers";
import { cpuStepDownTick } from "./use-cpu-step-down";

/**
 * Codec, layers and degradation stay unset, so that the first test can show such fields leave no
 * key behind.
 */
const basic = create(ScreenTierPolicySchema, {
  tier: StreamTier.BASIC,
  width: 1280,
  height: 720,
  fps: 15,
  maxBitrateBps: 1_000_000,
});
/**
 * The layers go from low to high. The tier itself is appended after them, so another order would
 * give the encodings the wrong sizes.
 */
const high = create(ScreenTierPolicySchema, {
  tier: StreamTier.HIGH,
  width: 1920,
  height: 1080,
  fps: 30,
  maxBitrateBps: 4_000_000,
  codec: VideoCodec.VP9,
  simulcast: true,
  simulcastLayers: [
    { width: 480, height: 270, fps: 10, maxBitrateBps: 200_000 },
    { width: 960, height: 540, fps: 20, maxBitrateBps: 900_000 },
  ],
  degradation: DegradationPreference.BALANCED,
});
/**
 * Order matters here too: the next lower tier is simply the entry before.
 */
const policy = create(MediaPolicySchema, { screen: [basic, high] });

// The mode is shared by the whole module, so a test that ends in "b2b" would otherwise change the
// options of the next one.
afterEach(() => {
  distributionMode.set("b2c");
  vi.unstubAllGlobals();
});

test("a tier becomes options, and what it leaves open is no option at all", () => {
  distributionMode.set("b2c");
  expect(screenCaptureOptions(undefined)).not.toHaveProperty("resolution");
  expect(screenCaptureOptions(high)).toMatchObject({
    contentHint: "motion",
    resolution: { width: 1920, height: 1080, frameRate: 30 },
  });
  expect(screenSharePublishOptions(high)).toMatchObject({
    forceStereo: true,
    videoCodec: "vp9",
    degradationPreference: "balanced",
    backupCodec: false,
    screenShareSimulcastLayers: [
      { height: 270, encoding: { maxBitrate: 200_000, maxFramerate: 10 } },
      { height: 540, encoding: { maxBitrate: 900_000, maxFramerate: 20 } },
    ],
  });
  const open = Object.keys(screenSharePublishOptions(basic));
  expect(open).not.toContain("videoCodec");
  expect(open).not.toContain("degradationPreference");
  expect(open).not.toContain("screenShareSimulcastLayers");

  // For reading, the mode outranks the tier: even the basic one, which names no degradation, now
  // keeps its resolution.
  distributionMode.set("b2b");
  expect(screenCaptureOptions(high).contentHint).toBe("detail");
  expect(screenSharePublishOptions(basic).degradationPreference).toBe("maintain-resolution");
});

test("the top encoding carries the tier itself, however many there are", () => {
  const heightsOf = (count: number) =>
    alignScreenEncodings(
      Array.from({ length: count }, (_, index) => ({ rid: String(index), active: true })),
      high,
    ).map(({ rid, active, maxBitrate, scaleResolutionDownBy }) =>
      active ? [rid, maxBitrate, scaleResolutionDownBy] : rid,
    );
  // Two layers and the tier make three entries. With one encoding the shift is 3 - 1 = 2, so index
  // 0 lands on the tier.
  expect(heightsOf(1)).toEqual([["0", 4_000_000, 1]]);
  expect(heightsOf(2)).toEqual([
    ["0", 900_000, 2],
    ["1", 4_000_000, 1],
  ]);
  // With four encodings the shift is -1: index 0 finds no layer and is switched off, and index 1
  // gets the lowest one, scaled down by 1080 / 270 = 4.
  expect(heightsOf(4)).toEqual(["0", ["1", 200_000, 4], ["2", 900_000, 2], ["3", 4_000_000, 1]]);
});

test("a running share changes its quality in place", async () => {
  // The transaction id has to come back unchanged, because a real sender refuses parameters that
  // don't belong to its last getParameters call.
  const parameters = { transactionId: "7", encodings: [{ active: true, maxBitrate: 1 }] };
  const sender = { getParameters: () => parameters, setParameters: vi.fn(async () => {}) };
  const mediaStreamTrack = { applyConstraints: vi.fn(async () => {}) };
  await applyScreenTier({ sender, mediaStreamTrack } as unknown as TrackMedia, high);
  expect(sender.setParameters).toHaveBeenCalledWith({
    transactionId: "7",
    encodings: [
      { active: true, maxBitrate: 4_000_000, maxFramerate: 30, scaleResolutionDownBy: 1 },
    ],
    degradationPreference: "balanced",
  });
  expect(mediaStreamTrack.applyConstraints).toHaveBeenCalledWith({
    width: 1920,
    height: 1080,
    frameRate: 30,
  });
});

test("five slow ticks in a row ask for less, and any other begins anew", () => {
  const stepsOf = (reasons: readonly string[]) => {
    // The caller keeps the count and hands it back at each tick, as is done here.
    let count = 0;
    return reasons.map((reason) => {
      const tick = cpuStepDownTick(count, reason);
      count = tick.count;
      return tick.isTooMuch;
    });
  };
  const cpu = Array<string>(5).fill("cpu");
  // Ten slow ticks report at indexes 4 and 9 only, so the count starts again after each report
  // instead of asking at every further tick.
  expect(stepsOf([...cpu, ...cpu]).flatMap((is, index) => (is ? [index] : []))).toEqual([4, 9]);
  // Eight slow ticks in all, but four on either side of another reason, so neither row reaches
  // five.
  expect(stepsOf([...cpu.slice(1), "bandwidth", ...cpu.slice(1)])).not.toContain(true);
  expect(nextLowerScreenTier(policy, StreamTier.HIGH)).toBe(basic);
  expect(nextLowerScreenTier(policy, StreamTier.BASIC)).toBeUndefined();
  // A tier the policy lacks has index -1 and the lowest has 0; both end in undefined.
  expect(nextLowerScreenTier(policy, StreamTier.ULTRA)).toBeUndefined();
});

test("encoders are asked one at a time, and one that fails is told apart", async () => {
  let isAsked = false;
  const answers: Record<string, object> = {
    "video/VP8": { supported: true, smooth: true, powerEfficient: false },
    "video/VP9": { supported: true, smooth: true, powerEfficient: true },
    "video/AV1": { supported: false, smooth: false, powerEfficient: false },
  };
  const encodingInfo = async ({ video }: { video: { contentType: string } }) => {
    // If two queries overlapped, this would throw inside the probe, which catches it and notes
    // "err". The overlap would thus show in the table below.
    expect(isAsked).toBe(false);
    isAsked = true;
    // Gives way once while the flag is up, so that a query begun in parallel would meet it.
    await Promise.resolve();
    isAsked = false;
    // H264 has no answer above, so its query rejects and stands for an encoder that can't be
    // asked.
    return answers[video.contentType] ?? Promise.reject(new TypeError("unknown codec"));
  };
  vi.stubGlobal("navigator", { mediaCapabilities: { encodingInfo } });
  expect(await probeEncoderCapabilities(undefined)).toEqual({});
  expect(await probeEncoderCapabilities(policy)).toEqual({
    cap_vp8_720p15: "smooth",
    cap_vp9_720p15: "hw",
    cap_av1_720p15: "no",
    cap_h264_720p15: "err",
    cap_vp8_1080p30: "smooth",
    cap_vp9_1080p30: "hw",
    cap_av1_1080p30: "no",
    cap_h264_1080p30: "err",
  });
});
