import type { IncomingMessage } from "node:http";

/** Whether a program on this machine asks, a proxy in front among them. */
export function isFromThisMachine({ socket }: IncomingMessage): boolean {
  const address = socket.remoteAddress?.replace(/^::ffff:/, "") ?? "";
  return address === "::1" || address.startsWith("127.");
}

/** Where somebody asks from. A proxy on this machine adds whom it speaks for as the last one. */
export function addressOf(request: IncomingMessage): string {
  const forwarded = String(request.headers["x-forwarded-for"] ?? "").split(",");
  const spokenFor = isFromThisMachine(request) ? forwarded.at(-1)?.trim() : "";
  return spokenFor || (request.socket.remoteAddress ?? "");
}
