import type { AudioStreamFormat } from "@/lib/desktop-channels";
import { appTelemetry } from "@/telemetry/app-telemetry";
import workletUrl from "./app-audio-worklet.js?url&no-inline";

/** What turns the samples that the desktop host sends into a track. */
export type AppAudioGraph = {
  readonly track: MediaStreamTrack | undefined;
  readonly sampleRate: number;
  readonly channels: number;
  /** Nothing comes any more, and nothing is heard. */
  disconnect(): void;
  close(): Promise<void>;
};

function reportStates(context: AudioContext): () => void {
  let isReleased = false;
  context.onstatechange = () => {
    const state = isReleased ? "released" : context.state;
    appTelemetry.event("calls.audio.context", { state });
  };
  return () => {
    isReleased = true;
  };
}

/** Runs at the rate of the samples, so that nothing has to be converted. */
export async function createAppAudioGraph(format: AudioStreamFormat): Promise<AppAudioGraph> {
  const { sampleRate, channels = 2 } = format;
  const context = new AudioContext({ sampleRate });
  const noteRelease = reportStates(context);
  const close = async () => {
    noteRelease();
    // A context that is closed already says so by failing.
    await context.close().catch(() => {});
  };
  try {
    await context.audioWorklet.addModule(workletUrl);
    const source = new AudioWorkletNode(context, "app-audio-processor", {
      numberOfInputs: 0,
      numberOfOutputs: 1,
      outputChannelCount: [channels],
    });
    source.onprocessorerror = () =>
      appTelemetry.capture(new Error("App audio processor failed"), {
        handled: true,
        groupKey: "calls.audio.processor",
      });
    const output = new MediaStreamAudioDestinationNode(context, { channelCount: channels });
    // Keeps the graph running; nobody hears it here.
    const monitor = new GainNode(context, { gain: 0 });
    source.connect(output);
    source.connect(monitor).connect(context.destination);
    await context.resume();
    const stopFrames = globalThis.desktopBridge?.on("app-audio-frame", (block) =>
      source.port.postMessage(block),
    );
    const disconnect = () => {
      stopFrames?.();
      for (const node of [source, monitor, output]) node.disconnect();
    };
    const track = output.stream.getAudioTracks()[0];
    return { track, sampleRate: context.sampleRate, channels, disconnect, close };
  } catch (error) {
    await close();
    throw error;
  }
}
