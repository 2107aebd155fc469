/*
 * Sends a person's feedback to the service and gives back its id as a string. It touches no world,
 * so whatever the request needs has to come from the caller.
 */
import type { FeedbackCategory } from "@proto/ulmera/v1/domain/feedback_pb";
import { uuidFromString, uuidToString } from "@/schema/ids";
import type { OperationTelemetry } from "@/telemetry/operations";
import type { RpcClients } from "@/wire/rpc-clients";
import { expectRecord, type RunOperation, zoneOperations } from "./zone-operation";

export type Feedback = {
  category: FeedbackCategory;
  text: string;
  contextJson?: string;
  /**
   * The caller brings the access token of each file, since this zone has no table of files to look
   * it up in.
   */
  attachments?: readonly { fileId: string; accessToken: Uint8Array }[];
};

/** What people tell the makers of the app. */
export class FeedbackZone {
  readonly #run: RunOperation;

  constructor(
    private readonly rpc: RpcClients["feedback"],
    telemetry?: OperationTelemetry,
  ) {
    this.#run = zoneOperations("feedback", telemetry);
  }

  /** Gives the id under which the service keeps it. */
  submit({ attachments = [], ...feedback }: Feedback): Promise<string> {
    return this.#run("submit", async (options) => {
      const request = {
        ...feedback,
        attachments: attachments.map(({ fileId, accessToken }) => ({
          fileId: uuidFromString(fileId),
          accessToken,
        })),
      };
      const { id } = await this.rpc.submitFeedback(request, options);
      // The id may convert to null, while callers are promised a string; expectRecord stands
      // between the two.
      return expectRecord(uuidToString(id), "feedback: submit echo without id");
    });
  }
}
