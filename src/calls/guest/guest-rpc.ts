import { CallService } from "@proto/ulmera/v1/rpc/call_pb";
import { InviteService } from "@proto/ulmera/v1/rpc/invite_pb";
import { resolveWsUrl } from "@/client/boot/ws-url";
import { appConfig } from "@/lib/app-config";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { createServiceClient, type RpcClients } from "@/wire/rpc-clients";
import { createRpcTransport } from "@/wire/rpc-transport";

export type GuestRpc = {
  readonly rpc: Pick<RpcClients, "call" | "invite">;
  /** From now on the service knows who asks; null makes the page a stranger again. */
  setGuestToken(token: string | null): void;
  close(): void;
};

/** A line to the service for somebody who has no client yet. */
export function createGuestRpc(): GuestRpc {
  let guestToken: string | null = null;
  const transport = createRpcTransport({
    telemetry: appTelemetry.headless(),
    url: resolveWsUrl(appConfig.ulmera.wsUrl),
    auth: { getToken: () => guestToken },
  });
  return {
    rpc: {
      call: createServiceClient(CallService, transport),
      invite: createServiceClient(InviteService, transport),
    },
    setGuestToken(token) {
      guestToken = token;
    },
    close: () => transport.close(),
  };
}
