import type { UlmeraClient } from "@/client/current-client";
import { keepTrying } from "@/client/keep-trying";
import type { ClientWork } from "@/client/tasks/client-work";
import type { Unsubscribe } from "@/lib/store/value-store";
import { loadStartPart } from "./stale-code";

/** Nothing of it may slow down the way to the first screen. */
const afterStartMs = 1000;

/** It is told since when it should have been at work. */
type LateWork = (client: UlmeraClient, dueAtMs: number) => Unsubscribe;

/** Work that may begin a little later: its code is loaded when the app stands. Its texts are there. */
export const lazyWork =
  (load: () => Promise<LateWork>, afterMs = afterStartMs): ClientWork =>
  (client) => {
    const dueAtMs = Date.now();
    let isOver = false;
    let stop = () => {};
    const begin = async () => {
      const work = await loadStartPart(load);
      if (!isOver) stop = work(client, dueAtMs);
    };
    const timer = setTimeout(() => void keepTrying(begin, () => !isOver), afterMs);
    return () => {
      isOver = true;
      clearTimeout(timer);
      stop();
    };
  };
