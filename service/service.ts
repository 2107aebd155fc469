import type { AddressInfo } from "node:net";
import { Clock } from "./core/clock";
import { Engine } from "./core/engine";
import type { MethodTable } from "./core/methods";
import { servePage } from "./http/page";
import { createHttpServer } from "./http/server";
import { tokenLayout } from "./identity/tokens";
import { makeMethods } from "./methods";
import type { ServiceOptions } from "./options";

export type Service = {
  url: string;
  engine: Engine;
  methods: MethodTable;
  stop(): Promise<void>;
};

/** Starts everything that the client talks to. `pageFolder` holds the built page. */
export async function startService(options: ServiceOptions, pageFolder: string): Promise<Service> {
  const clock = new Clock();
  const engine = new Engine(options.data, clock, [tokenLayout]);
  const methods = makeMethods(engine);
  const server = createHttpServer({}, servePage(pageFolder));
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(options.port, options.host, resolve);
  });
  const { port } = server.address() as AddressInfo;
  return {
    url: `http://${options.host}:${port}/`,
    engine,
    methods,
    stop: async () => {
      await new Promise<void>((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      });
      engine.close();
    },
  };
}
