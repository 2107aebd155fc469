import { once } from "node:events";
import { createServer } from "node:net";

/** Fails as a server would that wants to listen there. */
export async function checkPort(host: string, port: number): Promise<void> {
  const server = createServer().listen(port, host);
  await once(server, "listening");
  server.close();
  await once(server, "close");
}
