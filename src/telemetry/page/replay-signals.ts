/*
 * Turns batches of told logs, spans, durations and counts back into calls on signals made by
 * createSignals. The returned function replays one batch in full before it starts any wanted work,
 * and `onAnswer` carries back the state of delivery. Answers go out at the start, with a batch
 * once a second has passed since the last one, and after wanted work.
 */
import { type Context, ROOT_CONTEXT, type SpanContext, trace } from "@opentelemetry/api";
import { TraceState } from "@opentelemetry/core";
import type { PostToCollector } from "../collector";
import { createSignals, type SignalOptions } from "../signals";
import type { SignalsAnswer, SignalsRequest, ToldContext, ToldSpan } from "./told-signals";

const answerEveryMs = 1000;

const spanContext = ({ traceState, ...context }: ToldContext): SpanContext => ({
  ...context,
  ...(traceState && { traceState: new TraceState(traceState) }),
});

const contextOf = (told: ToldContext | undefined): Context =>
  told ? trace.setSpanContext(ROOT_CONTEXT, spanContext(told)) : ROOT_CONTEXT;

/** Does again what the page has told of, with the ids and times that it had there, and sends it. */
export function replaySignals(
  options: SignalOptions,
  onAnswer: (answer: SignalsAnswer) => void,
  post?: PostToCollector,
): (request: SignalsRequest) => void {
  // The id generator reads this while a span starts, so it must be set just before each startSpan.
  // For a span with a parent the tracer takes the trace id from there and asks for the span id
  // alone.
  let ids = { traceId: "", spanId: "" };
  const idGenerator = { generateTraceId: () => ids.traceId, generateSpanId: () => ids.spanId };
  const signals = createSignals(options, { idGenerator, post });
  let answeredAt = 0;
  const answer = (done?: number) => {
    answeredAt = Date.now();
    onAnswer({ delivery: signals.delivery.snapshot(), done });
  };

  const replaySpan = ({
    name,
    kind,
    attributes,
    status,
    startedAt,
    endedAt,
    ...told
  }: ToldSpan) => {
    ids = told.context;
    const links = told.links.map((link) => ({ context: spanContext(link) }));
    const span = signals.tracer.startSpan(
      name,
      { kind, attributes, links, startTime: startedAt },
      contextOf(told.parent),
    );
    if (status !== undefined) span.setStatus({ code: status });
    span.end(endedAt);
  };

  answer();
  return ({ told, wanted }) => {
    for (const { at, span, ...log } of told.logs) {
      signals.logger.emit({
        ...log,
        timestamp: at,
        observedTimestamp: at,
        context: contextOf(span),
      });
    }
    for (const span of told.spans) replaySpan(span);
    for (const [ms, attributes] of told.durations) signals.durations.record(ms, attributes);
    for (const [kind, count] of told.events) signals.events.add(count, { kind });
    if (told.losses > 0) signals.lose(told.losses);
    // Each answer takes some of the page's time.
    if (Date.now() - answeredAt >= answerEveryMs) answer();
    // Started after the batch is replayed, so that it covers these records too. The number tells
    // the page which of its requests is done.
    if (wanted) void signals[wanted.what]().then(() => answer(wanted.number));
  };
}
