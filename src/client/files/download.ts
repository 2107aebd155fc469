import type { OperationHandle } from "@/telemetry/operations";
import type { UlmeraClient } from "../current-client";

/** The file as it was uploaded, or a smaller picture of it. */
export type FileKind = "original" | "preview" | "thumb_m";

/** An address that is good for a while, for everybody who has it. */
export const downloadAddress = (
  client: UlmeraClient,
  fileId: string,
  kind: FileKind,
  operation: OperationHandle,
): Promise<string> =>
  client.withTelemetryContext(operation.context, () => client.media.downloadUrl(fileId, kind));

export async function fetchFile(
  client: UlmeraClient,
  fileId: string,
  kind: FileKind,
  operation: OperationHandle,
  signal: AbortSignal,
): Promise<Response> {
  const address = await downloadAddress(client, fileId, kind, operation);
  // No two addresses are alike: the browser would only keep copies that nobody finds, and that stay
  // when the user signs out.
  return fetch(address, { signal, cache: "no-store" });
}
