import type { CollectorAnswer, PostToCollector } from "../collector";
import type { SignalOptions } from "../signals";
import { replaySignals } from "./replay-signals";
import type { SignalsRequest, ThreadMessage } from "./told-signals";

/* The thread that puts the page's telemetry together. It is told first where to, then what. */

const page = globalThis as unknown as {
  onmessage: ((event: MessageEvent) => void) | null;
  postMessage(message: ThreadMessage, transfer?: Transferable[]): void;
};

/** The page sends what is encoded here, and tells how that went. */
const post: PostToCollector = (request) =>
  new Promise((resolve) => {
    const { port1: answer, port2: answerTo } = new MessageChannel();
    answer.onmessage = ({ data }: MessageEvent<CollectorAnswer>) => {
      answer.close();
      resolve(data);
    };
    page.postMessage({ request, answerTo }, [answerTo]);
  });

page.onmessage = ({ data: options }: MessageEvent<SignalOptions>) => {
  const replay = replaySignals(options, (answer) => page.postMessage(answer), post);
  page.onmessage = ({ data }: MessageEvent<SignalsRequest>) => replay(data);
};
