import { WSRPC_SUBPROTOCOL } from "./frames";

/**
 * What the wire needs of a WebSocket. The browser's fits, and so do the one of the package `ws` and
 * the supervisor's `DialSocket`.
 */
export interface WireSocket {
  binaryType: string;
  /** What the server chose; a socket without this member is not asked for it. */
  readonly protocol?: string;
  readonly readyState?: number;
  // "never" lets sockets fit whose events know more.
  onopen: ((event: never) => void) | null;
  onmessage: ((event: never) => void) | null;
  onclose: ((event: never) => void) | null;
  onerror: ((event: never) => void) | null;
  send(data: Uint8Array<ArrayBuffer>): void;
  close(code?: number, reason?: string): void;
}

export type SocketFactory = (url: string) => WireSocket;

export const createWebSocket: SocketFactory = (url) => new WebSocket(url, WSRPC_SUBPROTOCOL);

/** Closes a socket for good. */
export function closeSocket(socket: WireSocket, code: number, reason: string): void {
  try {
    socket.close(code, reason);
  } catch {
    // Browsers refuse the protocol's own codes from a page, and would leave the socket open.
    socket.close();
  }
}
