import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { MessageInitShape } from "@bufbuild/protobuf";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type {
  StreamSubscriptionSchema,
  SyncResponse_SyncBatch as SyncBatch,
  SyncRequestSchema,
} from "@proto/ulmera/v1/events/service_pb";
import { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { build } from "vite";
import { expect, onTestFinished, test, vi } from "vitest";
import { WebSocket } from "ws";
import { WSRPC_SUBPROTOCOL } from "@/wire/frames";
import { fromStreamKey, streamKeyString } from "@/wire/ids";
import { authInterceptor } from "@/wire/interceptors/auth";
import { retryInterceptor } from "@/wire/interceptors/retry";
import { createRpcClients, type RpcClients } from "@/wire/rpc-clients";
import { WsTransport } from "@/wire/ws-transport";
import { Scene, to } from "../messages/test-scene";
import { startTestService, type TestUser } from "../testing";

/** Writes as one person over a real connection and keeps everything that its `Sync` stream brings. */
class Script {
  readonly name: string;
  /** By stream, the places of all events as they came. */
  readonly seqs = new Map<string, number[]>();
  /** The messages as they came. */
  readonly texts: string[] = [];
  readonly #transport: WsTransport;
  readonly #rpc: RpcClients;
  readonly #streams = new Map<string, MessageInitShape<typeof StreamSubscriptionSchema>>();
  #stop = () => {};
  readonly #stopped = new Promise<void>((resolve) => {
    this.#stop = resolve;
  });
  #isStopped = false;

  constructor(url: string, { name, session }: TestUser) {
    this.name = name;
    this.#transport = new WsTransport(new URL("ws", url.replace("http", "ws")).href, {
      interceptors: [authInterceptor({ getToken: () => session.access_token }), retryInterceptor],
      createSocket: (address) => new WebSocket(address, WSRPC_SUBPROTOCOL),
      reconnect: true,
      backoff: { initialMs: 20, maxMs: 100 },
    });
    this.#rpc = createRpcClients(this.#transport);
  }

  async start(): Promise<void> {
    for (const cursor of (await this.#rpc.sync.getUserState({})).cursors) {
      this.#streams.set(nameOf(cursor), cursor);
    }
    void this.#follow();
  }

  stop(): void {
    this.#isStopped = true;
    this.#stop();
    this.#transport.close();
  }

  async write(timelineId: Uuid | undefined, count: number): Promise<void> {
    for (let index = 0; index < count; index++) {
      await this.#rpc.timeline.sendMessage({
        ...to(timelineId),
        text: { text: `${this.name} ${index}` },
      });
    }
  }

  /** Opens a stream after every lost one and goes on where that ended. */
  async #follow(): Promise<void> {
    while (!this.#isStopped) {
      try {
        for await (const { kind } of this.#rpc.sync.sync(this.#requests())) {
          if (kind.case === "error") throw new Error(`refused: ${kind.value.kind.case}`);
          if (kind.case === "batch") this.#take(kind.value);
        }
      } catch {
        await wait(20);
      }
    }
  }

  async *#requests(): AsyncGenerator<MessageInitShape<typeof SyncRequestSchema>> {
    yield { kind: { case: "subscribe", value: { streams: [...this.#streams.values()] } } };
    await this.#stopped;
  }

  #take({ stream, events, nextCursor }: SyncBatch): void {
    const name = nameOf({ stream });
    this.#streams.set(name, { stream, cursor: nextCursor });
    this.seqs.set(name, [...(this.seqs.get(name) ?? []), ...events.map(({ seq }) => Number(seq))]);
    for (const { event } of events) {
      const kind = event?.kind.case === "timeline" && event.kind.value.kind;
      if (kind && kind.case === "messageSent")
        this.texts.push(kind.value.message?.text?.text ?? "");
    }
  }
}

const nameOf = ({ stream }: Pick<SyncBatch, "stream">): string => {
  const ref = fromStreamKey(stream);
  return ref ? streamKeyString(ref) : "";
};

const COUNT = 60;

/** Both write at once while the line breaks; in the end both have got everything once, in order. */
async function writeThrough(
  url: string,
  people: readonly TestUser[],
  timelineId: Uuid | undefined,
  breakLine: () => void | Promise<void>,
): Promise<void> {
  const scripts = people.map((person) => new Script(url, person));
  onTestFinished(() => {
    for (const script of scripts) script.stop();
  });
  await Promise.all(scripts.map((script) => script.start()));
  const written = Promise.all(scripts.map((script) => script.write(timelineId, COUNT)));
  for (let index = 1; index <= 3; index++) {
    await vi.waitFor(() => expect(scripts[0]?.texts.length).toBeGreaterThan(index * 25));
    await breakLine();
  }
  await written;
  for (const { texts, seqs } of scripts) {
    await vi.waitFor(
      () => expect(texts.length).toBeGreaterThanOrEqual(people.length * COUNT),
      5000,
    );
    for (const { name } of people) {
      const own = Array.from({ length: COUNT }, (_, index) => `${name} ${index}`);
      expect(texts.filter((text) => text.startsWith(name))).toEqual(own);
    }
    for (const [stream, places] of seqs) {
      const gapless = places.map((_, index) => (places[0] ?? 0) + index);
      expect([stream, places]).toEqual([stream, gapless]);
    }
  }
  expect(scripts[0]?.texts).toEqual(scripts[1]?.texts);
}

test("two people lose the line while they write to each other", async () => {
  const service = await startTestService();
  onTestFinished(() => service.stop());
  const people = [
    await service.createUser({ name: "Anna" }),
    await service.createUser({ name: "Oleg" }),
  ];
  const { timelineId } = new Scene(service).chat(people);
  await writeThrough(service.url, people, timelineId, () => service.dropSockets());
});

test("a message whose answer got lost is sent again and written once", async () => {
  const service = await startTestService();
  const anna = await service.createUser({ name: "Anna" });
  const { timelineId } = new Scene(service).chat([anna]);
  const script = new Script(service.url, anna);
  onTestFinished(() => {
    script.stop();
    return service.stop();
  });
  const { sendMessage } = TimelineService.method;
  service.failNext(sendMessage, { afterEffect: true });
  await script.write(timelineId, 1);
  expect(service.calls(sendMessage).length).toBe(2);
  const state = await service.as(anna).sync.getTimelineState({ timelineId });
  expect(state.timeline?.lastMsgId).toBe(1n);
});

test("two people write to each other while the service is killed and started again", async () => {
  const outDir = "dist/service-under-test";
  await build({ configFile: "vite.service.config.ts", logLevel: "error", build: { outDir } });
  const data = mkdtempSync(join(tmpdir(), "ulmera-"));
  const service = await startTestService({ data });
  const people = [
    await service.createUser({ name: "Anna" }),
    await service.createUser({ name: "Oleg" }),
  ];
  const { timelineId } = new Scene(service).chat(people);
  const { url } = service;
  await service.kill();
  onTestFinished(() => rmSync(data, { recursive: true }));

  const run = async (): Promise<ChildProcess> => {
    const args = ["--port", new URL(url).port, "--data", data, "--seed", "empty"];
    const child = spawn(process.execPath, [join(outDir, "main.js"), ...args]);
    onTestFinished(() => void child.kill("SIGKILL"));
    await once(child.stdout, "data");
    return child;
  };
  let running = await run();
  await writeThrough(url, people, timelineId, async () => {
    running.kill("SIGKILL");
    await once(running, "exit");
    running = await run();
  });
}, 60_000);
