import { type ExportResult, ExportResultCode } from "@opentelemetry/core";

export type CollectorRequest = {
  readonly url: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body: Uint8Array<ArrayBuffer>;
};

/** What the collector said; null when nothing was heard of it. */
export type CollectorAnswer = {
  readonly status: number;
  /** When it wants to be asked again, as its header says it. */
  readonly retryAfter: string | null;
} | null;

export type PostToCollector = (request: CollectorRequest) => Promise<CollectorAnswer>;

const longestRequestMs = 10_000;
/** A browser lets requests outlive their page while all of them together are no larger, and no more. */
const mostOutliving = { bytes: 60 * 1024, requests: 9 };
const outliving = { bytes: 0, requests: 0 };

export const postToCollector: PostToCollector = async ({ url, headers, body }) => {
  const bytes = body.byteLength;
  const keepalive =
    outliving.bytes + bytes <= mostOutliving.bytes && outliving.requests < mostOutliving.requests;
  if (keepalive) {
    outliving.bytes += bytes;
    outliving.requests++;
  }
  try {
    // What the page remembers of its requests would come with the next report, and so on.
    const { __original: unobserved = fetch } = fetch as { __original?: typeof fetch };
    const response = await unobserved(url, {
      method: "POST",
      headers: { ...headers, "Content-Type": "application/x-protobuf" },
      body,
      keepalive,
      signal: AbortSignal.timeout(longestRequestMs),
    });
    // A request is over when its answer was read.
    await response.arrayBuffer();
    return { status: response.status, retryAfter: response.headers.get("Retry-After") };
  } catch {
    return null;
  } finally {
    if (keepalive) {
      outliving.bytes -= bytes;
      outliving.requests--;
    }
  }
};

/** The collector will never take it: it isn't only busy, or away. */
export const isRefusal = (status: number): boolean =>
  status >= 400 && status <= 599 && ![429, 502, 503, 504].includes(status);

/** How long it wants to be left alone: told as seconds, or as a date. */
function askedPauseMs(retryAfter: string | null = null): number {
  const seconds = Number(retryAfter);
  const ms = Number.isNaN(seconds) ? Date.parse(String(retryAfter)) - Date.now() : seconds * 1000;
  return ms || 0;
}

const firstPauseMs = 1000;
const tryForMs = 10_000;

export type CollectorExporterOptions<Records> = Omit<CollectorRequest, "body"> & {
  readonly encode: (records: Records) => Uint8Array | undefined | Promise<Uint8Array | undefined>;
  /** Off: whoever gives the records keeps them, and knows when to try again. */
  readonly triesAgain?: boolean;
  readonly post?: PostToCollector;
};

/** Brings records to the collector, with pauses while it is busy or away that `hurry` ends. */
export class CollectorExporter<Records> {
  readonly #options: CollectorExporterOptions<Records>;
  readonly #running = new Set<Promise<void>>();
  readonly #pauses = new Set<() => void>();
  #hurries = 0;

  constructor(options: CollectorExporterOptions<Records>) {
    this.#options = options;
  }

  export(records: Records, done: (result: ExportResult) => void): void {
    const running = this.#send(records)
      .catch((error) => ({ code: ExportResultCode.FAILED, error }))
      .then(done)
      .finally(() => this.#running.delete(running));
    this.#running.add(running);
  }

  /** Nobody knows for how long the program still runs: what waits for its next try has it now. */
  hurry(): void {
    this.#hurries++;
    for (const end of this.#pauses) end();
  }

  async forceFlush(): Promise<void> {
    this.hurry();
    await Promise.all(this.#running);
  }

  shutdown(): Promise<void> {
    return this.forceFlush();
  }

  async #send(records: Records): Promise<ExportResult> {
    const { url, headers, encode, triesAgain = true, post = postToCollector } = this.#options;
    let hurries = this.#hurries;
    const encoded = await encode(records);
    if (!encoded) throw new Error("The records can't be encoded");
    // The buffer that it was written in may be much larger.
    const body = new Uint8Array(encoded);
    const endsAt = Date.now() + tryForMs;
    for (let pauseMs = firstPauseMs; ; pauseMs *= 1.5) {
      const answer = await post({ url, headers, body });
      const status = answer?.status ?? 0;
      if (status >= 200 && status <= 299) return { code: ExportResultCode.SUCCESS };
      const ownMs = pauseMs * (0.8 + Math.random() * 0.4);
      const waitMs = Math.max(ownMs, askedPauseMs(answer?.retryAfter));
      if (!triesAgain || isRefusal(status) || Date.now() + waitMs > endsAt) {
        const error = new Error(answer ? `The collector answered ${status}` : "No answer");
        return { code: ExportResultCode.FAILED, error: Object.assign(error, { code: status }) };
      }
      // Who hurried while this was on its way didn't know that it would fail.
      if (hurries === this.#hurries) await this.#pause(waitMs);
      hurries = this.#hurries;
    }
  }

  #pause(ms: number): Promise<void> {
    return new Promise((resolve) => {
      const end = () => {
        clearTimeout(timer);
        this.#pauses.delete(end);
        resolve();
      };
      const timer = setTimeout(end, ms);
      this.#pauses.add(end);
    });
  }
}
