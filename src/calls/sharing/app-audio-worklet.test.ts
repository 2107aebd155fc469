import { expect, test, vi } from "vitest";

type Processor = {
  port: { onmessage: (event: { data: Float32Array }) => void };
  process(inputs: [], outputs: [Float32Array[]]): boolean;
};

async function createProcessor(sampleRate: number): Promise<Processor> {
  let Registered: (new (options: object) => Processor) | undefined;
  vi.stubGlobal("sampleRate", sampleRate);
  vi.stubGlobal(
    "AudioWorkletProcessor",
    class {
      port = {};
    },
  );
  vi.stubGlobal("registerProcessor", (_: string, Class: typeof Registered) => {
    Registered = Class;
  });
  vi.resetModules();
  // @ts-expect-error The worklet is a script of its own, without types.
  await import("./app-audio-worklet.js");
  if (!Registered) throw new Error("nothing was registered");
  return new Registered({ outputChannelCount: [2] });
}

test("blocks of both channels come out in order, after some have gathered", async () => {
  const processor = await createProcessor(100); // 4 frames gather, 25 are the most
  const play = (frames: number) => {
    const output = [new Float32Array(frames), new Float32Array(frames)];
    expect(processor.process([], [output])).toBe(true);
    return output.map((channel) => [...channel]);
  };
  const send = (...samples: number[]) =>
    processor.port.onmessage({ data: Float32Array.from(samples) });

  send(1, -1, 2, -2, 3, -3);
  expect(play(2)).toEqual([
    [0, 0],
    [0, 0],
  ]);
  send(4, -4, 5, -5);
  expect(play(2)[0]).toEqual([1, 2]);
  // Across the end of a block, and silence where nothing is left.
  expect(play(4)).toEqual([
    [3, 4, 5, 0],
    [-3, -4, -5, 0],
  ]);
  send(6, -6);
  expect(play(1)[0]).toEqual([0]);

  // The page was busy: what comes late is not played late.
  for (let value = 7; value < 47; value++) send(value, -value);
  expect(play(1)[0]?.[0]).toBeGreaterThan(47 - 25);
});
