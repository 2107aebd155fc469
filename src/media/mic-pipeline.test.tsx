// @vitest-environment happy-dom
import { act, cleanup, renderHook } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AudioProcessor, AudioProcessorOptions, MediaTrack } from "./media-room";
import { setMicGain } from "./microphone-settings";

/** Filters that were made; each may be told to fail. */
const filters: { isOn: boolean; isDestroyed: boolean }[] = [];
/**
 * Read when a filter's `init` runs, not when it is made: a broken filter still lands in `filters`,
 * where its release can be checked.
 */
let isBroken = false;
vi.mock("./noise-filter", () => ({
  NOISE_FILTER_RUNTIME: true,
  loadNoiseFilter: async () => ({
    isNoiseFilterSupported: () => true,
    createNoiseFilter() {
      const filter = { isOn: false, isDestroyed: false };
      filters.push(filter);
      return {
        processedTrack: { id: "filtered" },
        async init() {
          if (isBroken) throw new Error("no worklet");
        },
        async setEnabled(isOn: boolean) {
          filter.isOn = isOn;
        },
        async destroy() {
          filter.isDestroyed = true;
        },
      };
    },
  }),
}));
/**
 * Only the attributes are kept. The hook tests count them to learn when a change has gone through.
 */
const events: object[] = [];
vi.mock("@/telemetry/app-telemetry", () => ({
  appTelemetry: { event: (_: string, attributes: object) => events.push(attributes), log() {} },
}));

/**
 * Imported here rather than at the top: `vi.mock` is lifted above the imports, while the arrays
 * that its functions fill exist only from this point on.
 */
const { MicPipeline } = await import("./mic-pipeline");
const { useMicPipeline } = await import("./use-mic-pipeline");

/** A context that remembers what was connected to what. */
class FakeContext {
  state = "running";
  currentTime = 5;
  /**
   * In the order of the `connect` calls. Nothing takes a link out again, so an entry says that it
   * was made, not that it still stands.
   */
  links: string[] = [];
  node(name: string) {
    const node = {
      name,
      gain: {
        value: 1,
        // Takes effect at once, whatever time is given, so a test can read `gain.value` right
        // after a change.
        setValueAtTime(value: number) {
          this.value = value;
        },
      },
      stream: { getAudioTracks: () => [track("processed")] },
      // An arrow, so that `this` stays the context and every node writes into the same `links`. It
      // gives the target back as the real `connect` does.
      connect: (to: { name: string }) => {
        this.links.push(`${name} → ${to.name}`);
        return to;
      },
      disconnect() {},
    };
    return node;
  }
  /**
   * The node is named after the stream, and the stream below after its track: `track("desk")` ends
   * up as "desk → gain".
   */
  createMediaStreamSource = ({ id }: { id: string }) => this.node(id);
  createGain = () => this.node("gain");
  createMediaStreamDestination = () => this.node("room");
}
const track = (id: string) => ({ id, getSettings: () => ({}) }) as unknown as MediaStreamTrack;
vi.stubGlobal(
  "MediaStream",
  class {
    id: string;
    constructor([{ id }]: [MediaStreamTrack]) {
      this.id = id;
    }
  },
);

const options = { quality: "medium", bvc: false } as const;
const contextAs = (fake: FakeContext) => fake as unknown as AudioContext;

beforeEach(() => {
  // Emptied in place, because the mocks push into these very arrays.
  filters.length = events.length = 0;
  isBroken = false;
  setMicGain(100);
  for (const level of ["info", "error"] as const) vi.spyOn(console, level).mockReturnValue();
});
afterEach(cleanup);

test("another microphone goes on with the context of the room", async () => {
  const context = new FakeContext();
  const pipeline = new MicPipeline({ ...options, enabled: true }, () => 200);
  await pipeline.init({ track: track("desk"), audioContext: contextAs(context) });
  // No "desk → gain" here: with the filter on, the bare microphone must not reach the gain beside
  // it. The gain of 200 percent becomes a factor of 2.
  expect(context.links).toEqual(["gain → room", "filtered → gain"]);
  expect(pipeline.gainNode?.gain.value).toBe(2);

  // No `audioContext` is passed this time, so the pipeline has to have kept the one from `init`.
  await pipeline.restart({ track: track("headset") });
  // A new track gets a filter of its own and the old one is destroyed. `isOn` stays true on the
  // first, since the mock's `destroy` leaves it alone.
  expect(filters).toEqual([
    { isOn: true, isDestroyed: true },
    { isOn: true, isDestroyed: false },
  ]);
  expect(pipeline.processedTrack).toBeDefined();
  await pipeline.destroy();
  expect([pipeline.processedTrack, filters[1]?.isDestroyed]).toEqual([undefined, true]);
});

test("a filter that fails leaves the microphone as it is", async () => {
  isBroken = true;
  const context = new FakeContext();
  const pipeline = new MicPipeline({ ...options, enabled: true }, () => 50);
  await pipeline.init({ track: track("desk"), audioContext: contextAs(context) });
  // `init` resolves although the filter threw, and the microphone itself is wired to the gain.
  expect(context.links).toEqual(["gain → room", "desk → gain"]);
  expect(pipeline.diagnostics()).toMatchObject({ krispRequested: true, krispActive: false });
  expect(filters[0]?.isDestroyed).toBe(true);
});

/** A track as the room has it: it takes a while to put a processor in. */
function createMicrophone() {
  const context = new FakeContext();
  const media = {
    processor: undefined as AudioProcessor | undefined,
    mediaStreamTrack: track("desk"),
    // `processor` is set only once `init` is through, so an unmount in between finds nothing to
    // stop on the track yet.
    async setProcessor(processor: AudioProcessor) {
      const start: AudioProcessorOptions = {
        track: track("desk"),
        audioContext: contextAs(context),
      };
      await processor.init(start);
      media.processor = processor;
    },
    async stopProcessor() {
      await media.processor?.destroy();
      media.processor = undefined;
    },
  };
  return { media, microphone: { sid: "TR_1", media } as unknown as MediaTrack };
}

test("the filter and the gain change in place, and quick switches end with the last choice", async () => {
  const { media, microphone } = createMicrophone();
  const { rerender, unmount } = renderHook(({ isOn }) => useMicPipeline(microphone, isOn), {
    initialProps: { isOn: false },
  });
  await vi.waitFor(() => expect(events).toHaveLength(1));
  const pipeline = media.processor as InstanceType<typeof MicPipeline>;
  for (const isOn of [true, false, true]) rerender({ isOn });
  // One event from the mount and one for each of the three switches.
  await vi.waitFor(() => expect(events).toHaveLength(4));
  expect(events.at(-1)).toMatchObject({ krispActive: true });
  // Each `true` made a filter: the `false` between them ended the first, and the last choice keeps
  // the second.
  expect(filters.map(({ isDestroyed }) => isDestroyed)).toEqual([true, false]);
  act(() => setMicGain(30));
  expect(pipeline.gainNode?.gain.value).toBe(0.3);
  // A new gain neither replaces the pipeline nor reports another event.
  expect([media.processor, events.length]).toEqual([pipeline, 4]);
  unmount();
  await vi.waitFor(() => expect(media.processor).toBeUndefined());
});

test("a filter that comes after another microphone is let go", async () => {
  const context = new FakeContext();
  const pipeline = new MicPipeline({ ...options, enabled: false }, () => 100);
  await pipeline.init({ track: track("desk"), audioContext: contextAs(context) });
  // Both run at once, so a filter asked for on the desk microphone may arrive when the headset has
  // taken over. However many were made, one may stay alive.
  await Promise.all([
    pipeline.change({ ...options, enabled: true }),
    pipeline.restart({ track: track("headset") }),
  ]);
  expect(filters.filter(({ isDestroyed }) => !isDestroyed)).toHaveLength(1);
  expect(pipeline.krisp).toBeDefined();
});

test("a microphone that goes while its pipeline is built keeps none", async () => {
  const { media, microphone } = createMicrophone();
  const { unmount } = renderHook(() => useMicPipeline(microphone, true));
  // Waits for the filter and not for an event, so that the unmount can come before the track has
  // its processor.
  await vi.waitFor(() => expect(filters).toHaveLength(1));
  unmount();
  await vi.waitFor(() => expect(filters[0]?.isDestroyed).toBe(true));
  expect(media.processor).toBeUndefined();
});
