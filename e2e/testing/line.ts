/*
 * Stands as a TCP relay between a device and the service: a device that is given `url` reaches the
 * service's port through it. Breaking the line cuts the open connections and refuses new ones,
 * while the server keeps listening, so the address stays the same after mending.
 */
import { once } from "node:events";
import { type AddressInfo, createConnection, createServer, type Socket } from "node:net";

/** The way from one device to the service, which can break. Sound and pictures take another one. */
export class Line {
  readonly #sockets = new Set<Socket>();
  readonly #server = createServer((socket) => this.#connect(socket));
  readonly #port: number;
  #isBroken = false;

  private constructor(url: string) {
    this.#port = Number(new URL(url).port);
  }

  static async to(url: string): Promise<Line> {
    const line = new Line(url);
    // Port 0 lets the system pick a free one, which `url` can read only after the server listens.
    await once(line.#server.listen(0, "127.0.0.1"), "listening");
    return line;
  }

  /** Where the device finds the service. */
  get url(): string {
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}/`;
  }

  break(): void {
    this.#isBroken = true;
    for (const socket of this.#sockets) socket.destroy();
  }

  mend(): void {
    this.#isBroken = false;
  }

  close(): void {
    this.break();
    this.#server.close();
  }

  #connect(socket: Socket): void {
    if (this.#isBroken) {
      socket.destroy();
      return;
    }
    const onward = createConnection(this.#port, "127.0.0.1");
    socket.pipe(onward).pipe(socket);
    // Both ends are tracked, and whichever closes first takes the other along, so no half of a
    // connection stays behind.
    for (const end of [socket, onward]) {
      this.#sockets.add(end);
      end.on("error", () => {}); // It closes itself.
      end.on("close", () => {
        this.#sockets.delete(end);
        socket.destroy();
        onward.destroy();
      });
    }
  }
}
