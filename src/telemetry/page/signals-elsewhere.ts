import {
  isSpanContextValid,
  type SpanContext,
  type SpanStatusCode,
  TraceFlags,
  trace,
} from "@opentelemetry/api";
import { loadWhenIdle, untilIdle } from "@/lib/idle";
import { postToCollector } from "../collector";
import { hexId } from "../errors/measures";
import { gatherMs, mostAtOnce, mostWaiting } from "../signal-limits";
import type { SignalOptions, Signals } from "../signals";
import type {
  SignalsAnswer,
  SignalsRequest,
  ThreadMessage,
  ThreadSending,
  ToldContext,
  ToldSignals,
} from "./told-signals";

type OnAnswer = (answer: SignalsAnswer) => void;
type Line = { send(request: SignalsRequest): void; end(): void };

/** The app starts meanwhile, and needs processor and line for itself. */
const openAfterMs = 2000;
/** When neither the thread nor its code could be had: the page may be without a connection. */
const openAgainAfterMs = 30_000;

const nothingTold = (): ToldSignals => ({
  logs: [],
  spans: [],
  durations: [],
  events: new Map(),
  losses: 0,
});

const toldContext = ({ traceState, ...context }: SpanContext): ToldContext =>
  traceState ? { ...context, traceState: traceState.serialize() } : context;

const sendForThread = async ({ request, answerTo }: ThreadSending) =>
  answerTo.postMessage(await postToCollector(request));

/**
 * Fails where a page can't have threads, or not this one.
 *
 * No thread of the page makes requests: a single one keeps the service worker busy for minutes, and a
 * newer version of the app waits for it. They give to the page what they want to send.
 */
const openThread = (options: SignalOptions, onAnswer: OnAnswer) =>
  new Promise<Line>((resolve, reject) => {
    const thread = new Worker(new URL("./signals-thread.ts", import.meta.url), { type: "module" });
    thread.onerror = reject;
    thread.onmessage = ({ data }: MessageEvent<ThreadMessage>) => {
      if ("request" in data) return void sendForThread(data);
      onAnswer(data);
      resolve({ send: (request) => thread.postMessage(request), end: () => thread.terminate() });
    };
    thread.postMessage(options);
  });

/**
 * The page's signals, put together and encoded by a thread of their own. The page only notes what
 * happens, several times for each message that arrives, and hands it over when it has time. What is left
 * when the page is hidden or closed it sends by itself: a thread ends with its page, requests don't.
 */
export function signalsElsewhere(given: SignalOptions): Signals {
  // They have been gathered here.
  const options = { ...given, gatherMs: 0 };
  let told = nothingTold();
  let delivery: SignalsAnswer["delivery"] = { counts: {}, gauges: {} };
  let line: Line | null = null;
  let isWaiting = false;
  let isOver = false;
  let replaySignals: typeof import("./replay-signals").replaySignals | undefined;
  const wanted = new Map<number, () => void>();
  let lastNumber = 0;

  const onAnswer: OnAnswer = (answer) => {
    delivery = answer.delivery;
    if (answer.done === undefined) return;
    wanted.get(answer.done)?.();
    wanted.delete(answer.done);
  };
  const keep = <Item>(list: Item[], item: Item) => {
    if (list.length < mostWaiting) list.push(item);
    else told.losses++;
  };
  const take = (): ToldSignals => {
    const taken = told;
    told = nothingTold();
    return taken;
  };
  /** Measurements stay with the thread that has the earlier ones: counted by two they would begin anew. */
  const takeRecords = (): ToldSignals => {
    if (!line) return take();
    const { logs, spans, ...measured } = take();
    told = { ...nothingTold(), ...measured };
    return { ...nothingTold(), logs, spans };
  };
  const loadReplay = async () => {
    ({ replaySignals } = await import("./replay-signals"));
    return replaySignals;
  };
  const stopLoading = loadWhenIdle(() => void loadReplay().catch(() => {}), openAfterMs);

  const openLine = async (): Promise<Line> => {
    try {
      return await openThread(options, onAnswer);
    } catch {
      return { send: (replaySignals ?? (await loadReplay()))(options, onAnswer), end() {} };
    }
  };
  const open = async () => {
    const opened = await openLine().catch(() => null);
    if (isOver) return opened?.end();
    line = opened;
    if (line) note();
    else opening = setTimeout(open, openAgainAfterMs);
  };
  let opening = setTimeout(open, openAfterMs);

  const note = () => {
    if (!line) return;
    const { logs, spans } = told;
    if (logs.length >= mostAtOnce.logs || spans.length >= mostAtOnce.spans) {
      return line.send({ told: take() });
    }
    if (isWaiting) return;
    isWaiting = true;
    setTimeout(async () => {
      await untilIdle();
      isWaiting = false;
      line?.send({ told: take() });
    }, gatherMs);
  };
  /** Without a wait when the code is there: a page that is being closed has no time for one. */
  const sendHere = async (): Promise<void> => {
    if (told.logs.length + told.spans.length === 0) return;
    const replay = replaySignals ?? (await loadReplay());
    const rest = takeRecords();
    await new Promise<void>((resolve) => {
      const send = replay(options, ({ done }) => done === 0 && resolve());
      send({ told: rest, wanted: { number: 0, what: "shutdown" } });
    });
  };
  const ask = (what: "flush" | "shutdown") =>
    new Promise<void>((resolve) => {
      if (!line) return resolve();
      wanted.set(++lastNumber, resolve);
      line.send({ told: take(), wanted: { number: lastNumber, what } });
    });

  return {
    tracer: {
      startSpan(name, { kind, attributes, links = [] }, within) {
        const around = trace.getSpanContext(within);
        const parent = around && isSpanContextValid(around) ? around : undefined;
        const context: SpanContext = {
          traceId: parent?.traceId ?? hexId(32),
          spanId: hexId(16),
          traceFlags: parent ? parent.traceFlags & TraceFlags.SAMPLED : TraceFlags.SAMPLED,
          ...(parent?.traceState && { traceState: parent.traceState }),
        };
        const known = { ...attributes };
        const [startedAt, start] = [Date.now(), performance.now()];
        let status: SpanStatusCode | undefined;
        return {
          spanContext: () => context,
          setAttribute(key, value) {
            known[key] = value;
          },
          setStatus({ code }) {
            status = code;
          },
          end() {
            keep(told.spans, {
              name,
              kind,
              context: toldContext(context),
              parent: parent && toldContext(parent),
              links: links.map((link) => toldContext(link.context)),
              attributes: known,
              status,
              startedAt,
              endedAt: startedAt + performance.now() - start,
            });
            note();
          },
        };
      },
    },
    logger: {
      emit({ context, timestamp, ...log }) {
        const span = context && trace.getSpanContext(context);
        keep(told.logs, {
          ...log,
          at: Number(timestamp ?? Date.now()),
          span: span && toldContext(span),
        });
        note();
      },
    },
    durations: { record: (ms, attributes) => keep(told.durations, [ms, attributes]) },
    events: {
      add(count, { kind } = {}) {
        told.events.set(String(kind), (told.events.get(String(kind)) ?? 0) + count);
      },
    },
    lose(count = 1) {
      told.losses += count;
    },
    delivery: { snapshot: () => delivery },
    async flush() {
      await Promise.all([sendHere(), ask("flush")]);
    },
    async shutdown() {
      isOver = true;
      clearTimeout(opening);
      stopLoading();
      if (!line) return sendHere();
      await ask("shutdown");
      line.end();
    },
  };
}
