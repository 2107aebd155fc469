/*
 * Wraps the calls of the activity service as operations of one zone. Each method hands its work to
 * `#run`, which supplies the options that the call is made with. Applications and activities go
 * back to the caller and are not kept in the world; it serves only for the files of icons, to
 * refer to one that is sent and to store those that arrive.
 */
import type { MessageInitShape } from "@bufbuild/protobuf";
import type { Activity, ActivitySchema, Application } from "@proto/ulmera/v1/domain/activity_pb";
import { uuidFromString } from "@/schema/ids";
import type { OperationTelemetry } from "@/telemetry/operations";
import type { RpcClients } from "@/wire/rpc-clients";
import type { World } from "../world/world";
import { fileRefOf } from "./file-refs";
import { type RunOperation, zoneOperations } from "./zone-operation";

/** Programs that people run, as others see them. */
export class ActivityZone {
  readonly #run: RunOperation;

  constructor(
    private readonly world: World,
    private readonly rpc: RpcClients["activity"],
    telemetry?: OperationTelemetry,
  ) {
    this.#run = zoneOperations("activity", telemetry);
  }

  /** All that runs now. `needsIcon` names the programs whose icon the service hasn't got. */
  set(
    activities: MessageInitShape<typeof ActivitySchema>[],
  ): Promise<{ resolved: Activity[]; needsIcon: string[] }> {
    return this.#run("set", async (options) => {
      const { resolved, needsIcon } = await this.rpc.setActivity({ activities }, options);
      return { resolved, needsIcon };
    });
  }

  setApplicationIcon(
    clientAppKey: string,
    name: string,
    iconFileId: string,
    iconHash: string,
  ): Promise<void> {
    return this.#run("setApplicationIcon", async (options) => {
      // Made inside the operation, so that an error thrown here rejects the promise like a failed
      // call instead of reaching the caller synchronously.
      const iconFile = fileRefOf(this.world, iconFileId);
      await this.rpc.setApplicationIcon({ clientAppKey, name, iconFile, iconHash }, options);
    });
  }

  getApplications(ids: readonly string[]): Promise<Application[]> {
    return this.#run("getApplications", async (options) => {
      const request = { applicationIds: ids.map(uuidFromString) };
      const { applications, iconFiles } = await this.rpc.getApplications(request, options);
      // Stored before the applications are returned, so whoever awaits them can already look up
      // the icons in the `files` table.
      this.world.storeFiles(iconFiles);
      return applications;
    });
  }
}
