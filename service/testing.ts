import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { create, fromBinary, toBinary } from "@bufbuild/protobuf";
import { methodPath } from "@/wire/frames";
import { createRpcClients, type RpcClients } from "@/wire/rpc-clients";
import { WsStatusError } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import type { Engine } from "./core/engine";
import { Refusal } from "./core/refusals";
import type { ServiceOptions } from "./options";
import { makeUser } from "./people/new-user";
import { type Service, startService } from "./service";

export type TestServiceOptions = Partial<ServiceOptions> & {
  /** The folder of built pages below `dist`: the product or the development pages. */
  pages?: "page" | "dev";
};

export type TestUser = { id: string; name: string; handle: string; sessionId: string };

/** A service for one test file, in the test's own process, with a hand on its inner parts. */
export class TestService {
  readonly #data: string;
  readonly #service: Service;

  constructor(service: Service, data: string) {
    this.#service = service;
    this.#data = data;
  }

  get url(): string {
    return this.#service.url;
  }

  get engine(): Engine {
    return this.#service.engine;
  }

  async stop(): Promise<void> {
    await this.#service.stop();
    rmSync(this.#data, { recursive: true });
  }

  /** A person with a session; without a handle he still has to choose one. */
  async createUser({ name, handle = "" }: { name: string; handle?: string }): Promise<TestUser> {
    return this.engine.transact((tx) => {
      const [id, sessionId] = [tx.newId(), tx.newId()];
      makeUser(tx, id, { displayName: name, handle });
      return { id, name, handle, sessionId };
    });
  }

  /**
   * Every method of the service, called as this person without a connection:
   * `service.as(anna).chat.createChat({ … })`. A refusal is the `UlmeraError` that the page gets.
   */
  as({ id: userId, sessionId }: TestUser): RpcClients {
    const caller = { userId, sessionId, kind: "user" } as const;
    return createRpcClients({
      unary: async (method, request) => {
        const payload = toBinary(method.input, create(method.input, { ...request }));
        const { methods, url } = this.#service;
        try {
          const answer = await methods.call(methodPath(method), payload, caller, url.slice(0, -1));
          const message = fromBinary(method.output, answer);
          return { stream: false, method, header: {}, message, trailer: {} };
        } catch (error) {
          if (!(error instanceof Refusal)) throw error;
          const { code, message, details } = error.status;
          throw UlmeraError.from(new WsStatusError(code, message, details));
        }
      },
      stream: () => Promise.reject(new Error("Sync needs a connection.")),
    });
  }
}

/** Starts a service on a free port, with a directory of its own and no data. */
export async function startTestService({
  pages = "page",
  ...options
}: TestServiceOptions = {}): Promise<TestService> {
  const data = mkdtempSync(join(tmpdir(), "ulmera-"));
  const service = await startService(
    {
      host: "127.0.0.1",
      port: 0,
      data,
      seed: "empty",
      edition: "b2c",
      cycle: "beta",
      registration: "open",
      previews: false,
      ...options,
    },
    fileURLToPath(new URL(`../dist/${pages}`, import.meta.url)),
  );
  return new TestService(service, data);
}
