import type { SignalOptions } from "../signals";
import { replaySignals } from "./replay-signals";
import type { SignalsRequest, ThreadMessage } from "./told-signals";

/* The thread that puts the page's telemetry together. It is told first where to, then what. */

const page = globalThis as unknown as {
  onmessage: ((event: MessageEvent) => void) | null;
  postMessage(message: ThreadMessage, transfer?: Transferable[]): void;
};

/** The page sends what is encoded here, and tells how that went. */
globalThis.fetch = (address, { method, headers, body, keepalive } = {}) =>
  new Promise((resolve, reject) => {
    const { port1: answer, port2: answerTo } = new MessageChannel();
    answer.onmessage = ({ data }: MessageEvent<ResponseInit | null>) => {
      answer.close();
      if (data) resolve(new Response(null, data));
      else reject(new TypeError("The page couldn't send it"));
    };
    const request = { method, headers, body, keepalive };
    page.postMessage({ address: String(address), request, answerTo }, [answerTo]);
  });

page.onmessage = ({ data: options }: MessageEvent<SignalOptions>) => {
  const replay = replaySignals(options, (answer) => page.postMessage(answer));
  page.onmessage = ({ data }: MessageEvent<SignalsRequest>) => replay(data);
};
