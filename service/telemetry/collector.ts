import type { IncomingMessage } from "node:http";
import { promisify } from "node:util";
import { gunzip } from "node:zlib";
import { OneByOne } from "@/lib/one-by-one";
import type { Turns } from "../core/turns";
import type { HttpHandler } from "../http/server";
import { serveCollected } from "./collector-page";
import { readExport, requireExport, type TelemetryRecord } from "./records";

const MIB = 1024 * 1024;
const LARGEST_BODY = 16 * MIB;
/** Of all exports together. One that is larger can't be kept. */
const MOST_KEPT = 8 * MIB;
/** What an export costs however little it tells. */
const LEAST = 1024;
/** What may be on its way at the same time: any page that is open on this machine can send. */
const MOST_ARRIVING = 64 * MIB;

type Export = { path: string; body: Uint8Array };
const unzip = promisify(gunzip);

/** Takes what pages record about themselves and keeps the newest of it, for tests to look at. */
export class Telemetry {
  /** What the next requests are answered; 0 ends the line, "never" leaves it open. */
  readonly nextStatuses: (number | "never")[] = [];
  readonly #turns: Turns;
  readonly #show: HttpHandler;
  #kept: Export[] = [];
  #arrivingBytes = 0;
  /** Never two exports at the same time: a small one can unpack to a large one. */
  readonly #taking = new OneByOne();

  constructor(turns: Turns, names: () => readonly string[]) {
    this.#turns = turns;
    this.#show = serveCollected(names, () => this.records);
  }

  /** The oldest first. */
  get records(): TelemetryRecord[] {
    return this.#kept.flatMap(({ path, body }) => {
      try {
        return readExport(path, body);
      } catch {
        return []; // Nonsense below a sound surface.
      }
    });
  }

  readonly serve: HttpHandler = (request, response) => {
    if (request.method === "GET" && request.url?.split("?")[0] === "/telemetry/") {
      return this.#show(request, response);
    }
    const planned = this.nextStatuses.shift();
    if (planned === "never") return;
    if (planned === 0) response.destroy();
    else if (planned) response.writeHead(planned).end();
    else {
      this.#take(request).then(
        (status) => response.writeHead(status).end(),
        () => response.destroy(), // The page went away.
      );
    }
  };

  async #take(request: IncomingMessage): Promise<number> {
    const path = request.url?.split("/").at(-1) ?? "";
    if (request.method !== "POST") return 405;
    const chunks: Buffer[] = [];
    let size = 0;
    let arriving = 0;
    try {
      for await (const chunk of request as AsyncIterable<Buffer>) {
        size += chunk.length;
        if (size > LARGEST_BODY || this.#arrivingBytes > MOST_ARRIVING) continue;
        chunks.push(chunk);
        arriving += chunk.length;
        this.#arrivingBytes += chunk.length;
      }
      if (size > LARGEST_BODY) return 413;
      if (size > arriving) return 503;
      const isZipped = request.headers["content-encoding"] === "gzip";
      const taken = this.#taking.run(async () => {
        const body = Buffer.concat(chunks);
        const plain = isZipped ? await unzip(body, { maxOutputLength: LARGEST_BODY }) : body;
        await this.#turns.run(this, requireExport(path, plain));
        this.#keep({ path, body: plain });
      });
      return await taken.then(
        () => 200,
        () => 400,
      );
    } finally {
      this.#arrivingBytes -= arriving;
    }
  }

  #keep(newest: Export): void {
    let bytes = 0;
    const fits = ({ body }: Export) => {
      bytes += body.length + LEAST;
      return bytes <= MOST_KEPT;
    };
    if (newest.body.length + LEAST > MOST_KEPT) return;
    const oldestFit = [...this.#kept, newest].findLastIndex((each) => !fits(each)) + 1;
    this.#kept = [...this.#kept, newest].slice(oldestFit);
  }
}
