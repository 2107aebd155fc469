import { type OperationHandle, OperationTelemetry } from "@/telemetry/operations";
import type { CallOptions } from "@/wire/rpc-call";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";

/**
 * Runs one operation of a zone. The work passes the call options on to every call it makes, which
 * makes the operation their parent; it fails with an `UlmeraError`, whatever went wrong.
 */
export type RunOperation = <Result>(
  name: string,
  work: (options: CallOptions, operation: OperationHandle) => Promise<Result>,
) => Promise<Result>;

/** The operations of one zone, recorded as "chats.create" and the like. */
export const zoneOperations =
  (zone: string, telemetry = new OperationTelemetry()): RunOperation =>
  (name, work) =>
    telemetry.run(`${zone}.${name}`, async (operation) => {
      try {
        return await work(operation.options(), operation);
      } catch (error) {
        throw UlmeraError.from(error);
      }
    });

/** The record that an operation exists for. An answer without it is a failure with this message. */
export function expectRecord<Row>(row: Row | undefined | null, message: string): Row {
  if (row === undefined || row === null) throw new UlmeraError(StatusCode.Unknown, message);
  return row;
}
