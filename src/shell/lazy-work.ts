import { keepTrying } from "@/client/keep-trying";
import type { ClientWork } from "@/client/work/client-work";
import { loadPart } from "./stale-code";

/** Nothing of it may slow down the way to the first screen. */
const afterStartMs = 1000;

/** Work that may begin a little later: its code is loaded when the app stands. */
export const lazyWork =
  (load: () => Promise<ClientWork>): ClientWork =>
  (client) => {
    let isOver = false;
    let stop = () => {};
    const begin = async () => {
      const work = await loadPart(load);
      if (!isOver) stop = work(client);
    };
    const timer = setTimeout(() => void keepTrying(begin, () => !isOver), afterStartMs);
    return () => {
      isOver = true;
      clearTimeout(timer);
      stop();
    };
  };
