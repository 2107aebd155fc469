import { keepTrying } from "@/client/keep-trying";
import type { ClientWork } from "@/client/work/client-work";
import { loadPart } from "./stale-code";

/** Work that may begin a little later: the app stands before its code is loaded. */
export const lazyWork =
  (load: () => Promise<ClientWork>): ClientWork =>
  (client) => {
    let isOver = false;
    let stop = () => {};
    const begin = async () => {
      const work = await loadPart(load);
      if (!isOver) stop = work(client);
    };
    void keepTrying(begin, () => !isOver);
    return () => {
      isOver = true;
      stop();
    };
  };
