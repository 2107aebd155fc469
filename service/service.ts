import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { servePage } from "./http/page";
import type { ServiceOptions } from "./options";

export type Service = { url: string; stop(): Promise<void> };

/** Starts everything that the client talks to. `pageFolder` holds the built page. */
export async function startService(options: ServiceOptions, pageFolder: string): Promise<Service> {
  const page = servePage(pageFolder);
  const server = createServer(page);
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(options.port, options.host, resolve);
  });
  const { port } = server.address() as AddressInfo;
  return {
    url: `http://${options.host}:${port}/`,
    stop: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}
