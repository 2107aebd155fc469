import type { SignalOptions } from "../signals";
import { replaySignals } from "./replay-signals";
import type { SignalsAnswer, SignalsRequest } from "./told-signals";

/* The thread that sends the page's telemetry. It is told first where to, then what. */

const page = globalThis as unknown as {
  onmessage: ((event: MessageEvent) => void) | null;
  postMessage(answer: SignalsAnswer): void;
};

page.onmessage = ({ data: options }: MessageEvent<SignalOptions>) => {
  const replay = replaySignals(options, (answer) => page.postMessage(answer));
  page.onmessage = ({ data }: MessageEvent<SignalsRequest>) => replay(data);
};
