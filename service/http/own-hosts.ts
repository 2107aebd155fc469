import type { IncomingMessage } from "node:http";
import { networkInterfaces } from "node:os";
import { originOf } from "./server";

/**
 * Whether the request came by a name that is this service's: one of this machine, or one that it was
 * told. Any other name may be somebody's trap. A web page can give its own name the address of this
 * machine, and would then be allowed to read the answers; and links in mails would lead to it.
 */
export function cameByOwnName(request: IncomingMessage, names: readonly string[]): boolean {
  const name = new URL(originOf(request)).hostname.replace(/^\[|\]$/g, "");
  if (name === "localhost" || names.includes(name)) return true;
  return isOwnAddress(name);
}

/** Whether this machine has the address itself, and not something before it. */
export const isOwnAddress = (wanted: string): boolean =>
  Object.values(networkInterfaces())
    .flatMap((addresses) => addresses ?? [])
    .some(({ address }) => address === wanted);

/** The base of links in mails: the address by which the caller came, when it can be trusted. */
export function safeOriginOf(request: IncomingMessage, names: readonly string[]): string {
  if (cameByOwnName(request, names)) return originOf(request);
  return `http://127.0.0.1:${request.socket.localPort}`;
}
