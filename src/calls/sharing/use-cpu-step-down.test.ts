// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { MediaPolicySchema, StreamTier } from "@proto/ulmera/v1/domain/call_pb";
import { cleanup, renderHook } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { MadeUpMedia, MadeUpRoom } from "@/media/testing/made-up-room";
import { useCpuStepDown } from "./use-cpu-step-down";

/**
 * The mocked event writes here only when it is called, so it doesn't matter that vi.mock is
 * hoisted above this line.
 */
const events: object[] = [];
vi.mock("@/telemetry/app-telemetry", () => ({
  appTelemetry: { event: (_: string, attributes: object) => events.push(attributes) },
}));
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

test("a computer that can't keep up is asked for less, tier by tier, until nothing is shared", async () => {
  vi.useFakeTimers();
  const { local } = new MadeUpRoom({ identity: "anna", name: "Anna" });
  const media = new MadeUpMedia({} as MediaStreamTrack);
  const entry = {
    type: "outbound-rtp",
    qualityLimitationReason: "cpu",
    encoderImplementation: "libvpx",
  };
  media.statistics = async () => new Map([["out", entry]]) as unknown as RTCStatsReport;
  local.send("screen_share", { media });
  const tiers = [StreamTier.BASIC, StreamTier.STANDARD, StreamTier.HIGH];
  const policy = create(MediaPolicySchema, { screen: tiers.map((tier) => ({ tier })) });
  // It names show before that is declared, which works because the first step comes only when the
  // timers run. As one function for the whole test it doesn't restart the count.
  const onStepDown = vi.fn(({ tier }: { tier: StreamTier }) => show({ tier }));
  const common = { participant: local, policy, onStepDown };
  const { rerender } = renderHook(useCpuStepDown, {
    initialProps: { ...common, isActive: true, tier: StreamTier.HIGH },
  });
  const show = ({ tier = StreamTier.BASIC, isActive = true }) =>
    rerender({ ...common, isActive, tier });
  const steps = () => onStepDown.mock.calls.map(([{ tier }]) => tier);

  // Four ticks of a second have passed, one fewer than a step takes.
  await vi.advanceTimersByTimeAsync(4900);
  expect(steps()).toEqual([]);
  // The steps fall at 5 and 10 seconds. Each draws the hook with a new tier, which starts its
  // interval and count afresh. BASIC is held back as well, but has nothing below it to propose.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(steps()).toEqual([StreamTier.STANDARD, StreamTier.BASIC]);
  // The encoder is told of once in each quality.
  expect(events).toMatchObject([{ tier: 3 }, { tier: 2 }, { tier: 1 }]);
  // HIGH has lower tiers again, so the ten seconds of silence can only come from isActive.
  show({ tier: StreamTier.HIGH, isActive: false });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(steps()).toHaveLength(2);
});
