import type { IncomingMessage } from "node:http";
import { promisify } from "node:util";
import { gunzip } from "node:zlib";
import type { HttpHandler } from "../http/server";
import { serveCollected } from "./collector-page";
import { readExport, type TelemetryRecord } from "./records";

const KEPT = 10_000;
const LARGEST_BODY = 16 * 1024 * 1024;
const unzip = promisify(gunzip);

/** Takes what pages record about themselves and keeps the newest of it, for tests to look at. */
export class Telemetry {
  records: TelemetryRecord[] = [];
  /** What the next requests are answered; 0 ends the line, "never" leaves it open. */
  readonly nextStatuses: (number | "never")[] = [];
  readonly #show: HttpHandler;

  constructor(names: () => readonly string[]) {
    this.#show = serveCollected(names, () => this.records);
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
    for await (const chunk of request as AsyncIterable<Buffer>) {
      size += chunk.length;
      if (size <= LARGEST_BODY) chunks.push(chunk);
    }
    if (size > LARGEST_BODY) return 413;
    try {
      const body = Buffer.concat(chunks);
      const isZipped = request.headers["content-encoding"] === "gzip";
      const plain = isZipped ? await unzip(body, { maxOutputLength: LARGEST_BODY }) : body;
      this.records = [...this.records, ...readExport(path, plain)].slice(-KEPT);
      return 200;
    } catch {
      return 400;
    }
  }
}
