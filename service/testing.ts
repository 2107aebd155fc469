import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { DescMethod } from "@bufbuild/protobuf";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { NewsPost } from "@proto/ulmera/v1/domain/news_pb";
import { type StreamRef, streamKeyString } from "@/wire/ids";
import type { RpcClients } from "@/wire/rpc-clients";
import type { Clock } from "./core/clock";
import type { Engine } from "./core/engine";
import { idText } from "./core/ids";
import type { Limits } from "./core/limits";
import { localClients } from "./core/local-clients";
import { IdentityControls, type SignedInPerson } from "./identity/controls";
import type { TransferFaults } from "./media/transfers";
import type { PageCard } from "./messages/web-pages/web-pages";
import { changeNews, publishNews, removeNews } from "./news/publishing";
import type { ServiceOptions } from "./options";
import { verify } from "./people/verify";
import { type Failure, TestGate } from "./rpc/test-gate";
import { type Service, startService } from "./service";
import type { TelemetryRecord } from "./telemetry/records";

export type TestServiceOptions = Partial<ServiceOptions> & {
  /** The folder of built pages below `dist`: the product, the development pages or a copy. */
  pages?: "page" | "dev" | (string & {});
};

export type TestUser = SignedInPerson & { name: string; handle: string };

/**
 * A service in the test's own process, with a hand on its inner parts. Methods are named by the
 * schema: `service.failNext(TimelineService.method.sendMessage)`.
 */
export class TestService {
  readonly #options: ServiceOptions;
  readonly #pages: string;
  readonly #gate = new TestGate();
  #service: Service | undefined;

  constructor(options: ServiceOptions, pages: string) {
    this.#options = options;
    this.#pages = pages;
  }

  get #running(): Service {
    if (!this.#service) throw new Error("The service doesn't run.");
    return this.#service;
  }

  get url(): string {
    return this.#running.url;
  }

  get engine(): Engine {
    return this.#running.engine;
  }

  /** The methods and tokens themselves, for callers that aren't users. */
  get inside(): Pick<Service, "methods" | "tokens"> {
    return this.#running;
  }

  /** Sessions, registration, mails and what else concerns signing in. */
  get identity(): IdentityControls {
    return new IdentityControls(this.#running.identity);
  }

  /** Slows transfers of files down, refuses their next parts, ends all addresses given out so far. */
  media({ expireUrls = false, ...faults }: Partial<TransferFaults> & { expireUrls?: boolean }) {
    const { media } = this.#running;
    Object.assign(media.faults, faults);
    if (expireUrls) media.urls.expireAll();
  }

  /** `clock.advance(ms)` moves the service's time. */
  get clock(): Clock {
    return this.engine.clock;
  }

  async start(): Promise<void> {
    this.#service = await startService(this.#options, this.#pages, this.#gate);
    this.#options.port = Number(new URL(this.url).port);
  }

  /** Cuts everybody off, as a crash would; the data stays. */
  async kill(): Promise<void> {
    const service = this.#running;
    this.#service = undefined;
    await service.stop();
  }

  /** Goes on with the same data at the same address. */
  async restart(): Promise<void> {
    if (this.#service) await this.kill();
    await this.start();
  }

  async stop(): Promise<void> {
    if (this.#service) await this.kill();
    rmSync(this.#options.data, { recursive: true });
  }

  /** A person with a session; without a handle they still have to choose one. */
  async createUser({ name, handle = "" }: { name: string; handle?: string }): Promise<TestUser> {
    return { name, handle, ...(await this.identity.createUser({ name, handle })) };
  }

  /** An access token of the person's session. */
  tokenOf({ id: userId, sessionId }: TestUser): string {
    const expiresAtMs = this.clock.now() + 900_000;
    return this.#running.tokens.makeToken({ userId, sessionId, kind: "user", expiresAtMs });
  }

  /**
   * Every method of the service, called as this person without a connection:
   * `service.as(anna).chat.createChat({ … })`. A refusal is the `UlmeraError` that the page gets.
   */
  as({ id: userId, sessionId }: Pick<TestUser, "id" | "sessionId">): RpcClients {
    const { methods, url } = this.#running;
    return localClients(methods, { userId, sessionId, kind: "user" }, url.slice(0, -1));
  }

  /** What pages have exported about themselves, the oldest first. */
  telemetry(): TelemetryRecord[] {
    return this.#running.telemetry.records;
  }

  /** Answers the next export with this status; 0 lets its connection end. */
  telemetryNext(status: number | "never"): void {
    this.#running.telemetry.nextStatuses.push(status);
  }

  /** Changes how often people may do something. */
  limits(changes: Partial<Limits>): void {
    this.engine.limits = { ...this.engine.limits, ...changes };
  }

  /** Marks a person or a chat as verified. */
  verify(userOrChat: TestUser | Chat): void {
    const id = typeof userOrChat.id === "string" ? userOrChat.id : idText(userOrChat.id);
    this.engine.transact((tx) => verify(tx, id));
  }

  publishNews(post: Parameters<typeof publishNews>[1]): NewsPost {
    return this.engine.transact((tx) => publishNews(tx, post));
  }

  changeNews(post: NewsPost): void {
    this.engine.transact((tx) => changeNews(tx, post));
  }

  removeNews(post: NewsPost): void {
    this.engine.transact((tx) => removeNews(tx, post));
  }

  /** What a link preview finds at an address. */
  webPage(url: string, card: PageCard): void {
    this.#running.webPages.set(url, card);
  }

  // What follows concerns calls that come over connections.

  /** Lets the next calls of a method fail. */
  failNext(method: DescMethod, failure: Failure = {}): void {
    this.#gate.fail(method, failure);
  }

  /** Keeps the calls of a method waiting. Answers how to let them go on. */
  hold(method: DescMethod): () => void {
    return this.#gate.hold(method);
  }

  /** What was called until now, by whom and with which request. */
  calls<Method extends DescMethod>(method: Method) {
    return this.#gate.calls(method);
  }

  /** Cuts the connections of one person, or all. */
  dropSockets(user?: TestUser): void {
    this.#gate.dropSockets(user?.id);
  }

  refuseSockets(refuses: boolean): void {
    this.#gate.refusesSockets = refuses;
  }

  /** The next subscription finds its cursor too old. A person's own stream has their id here. */
  trimLog(stream: StreamRef): void {
    this.engine.log.trim(streamKeyString(stream));
  }

  /** The next subscription finds its cursor invalid. */
  breakCursor(stream: StreamRef): void {
    this.#gate.breakCursor(streamKeyString(stream));
  }
}

/** Starts a service on a free port, with a directory of its own and no data. */
export async function startTestService({
  pages = "page",
  data = mkdtempSync(join(tmpdir(), "ulmera-")),
  ...options
}: TestServiceOptions = {}): Promise<TestService> {
  const service = new TestService(
    {
      host: "127.0.0.1",
      port: 0,
      data,
      seed: "empty",
      edition: "b2c",
      cycle: "beta",
      registration: "open",
      names: [],
      address: "",
      previews: false,
      ...options,
    },
    fileURLToPath(new URL(`../dist/${pages}`, import.meta.url)),
  );
  await service.start();
  return service;
}
