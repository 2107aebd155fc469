import type { OperationTelemetry } from "@/telemetry/operations";
import type { RpcClients } from "@/wire/rpc-clients";
import { type RunOperation, zoneOperations } from "./zone-operation";

/** What the service knows of this device. */
export class DeviceZone {
  readonly #run: RunOperation;

  constructor(
    private readonly rpc: RpcClients["device"],
    telemetry?: OperationTelemetry,
  ) {
    this.#run = zoneOperations("device", telemetry);
  }

  /** Where pushed notifications go: "fcm", "apns" or "webpush", and what that provider asks for. */
  setPushToken(provider: string, token: string): Promise<void> {
    return this.#run("setPushToken", async (options) => {
      await this.rpc.setPushToken({ provider, token }, options);
    });
  }
}
