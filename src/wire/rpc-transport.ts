import { OperationTelemetry, type TelemetrySink } from "@/telemetry/operations";
import { type AuthLostListener, authInterceptor, type RpcAuth } from "./interceptors/auth";
import { retryInterceptor } from "./interceptors/retry";
import { rpcLogInterceptor } from "./interceptors/rpc-log";
import { spanInterceptor } from "./interceptors/span";
import type { SocketSupervisor } from "./socket-supervisor";
import type { SocketFactory } from "./wire-socket";
import { WsTransport } from "./ws-transport";

export type RpcTransportOptions = {
  /** Absolute, ws or wss. */
  url: string;
  auth: RpcAuth;
  telemetry?: TelemetrySink | null;
  /** An ordinary call, not a stream, found the session ended or its token refused for good. */
  onAuthLost?: AuthLostListener;
  /** Replaces the sockets of the supervisor. */
  createSocket?: SocketFactory;
};

/** The transport of the app. With a supervisor, that one decides when a socket is dialled. */
export function createRpcTransport(
  options: RpcTransportOptions,
  supervisor?: SocketSupervisor | null,
): WsTransport {
  const telemetry = new OperationTelemetry(options.telemetry);
  const shared = {
    reconnect: true,
    // A call is one span and one line in the log, with all its attempts and the refresh within.
    interceptors: [
      spanInterceptor(telemetry, false),
      rpcLogInterceptor,
      authInterceptor(options.auth, options.onAuthLost),
      retryInterceptor,
      spanInterceptor(telemetry, true),
    ],
  };
  if (options.createSocket || !supervisor) {
    return new WsTransport(options.url, {
      ...shared,
      createSocket: options.createSocket,
      backoff: { initialMs: 500, maxMs: 10_000 },
    });
  }
  return new WsTransport(options.url, {
    ...shared,
    createSocket: (url) => supervisor.createSocket(url),
    // The supervisor paces the dials; the transport only asks anew.
    backoff: { initialMs: 1, maxMs: 1 },
  });
}
