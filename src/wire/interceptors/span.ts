import type { Message } from "@bufbuild/protobuf";
import type { OperationHandle, OperationTelemetry } from "@/telemetry/operations";
import { sanitizeTraceCarrier } from "@/telemetry/trace-carrier";
import type { Interceptor } from "../rpc-call";
import { StatusCode } from "../status-error";

const cancelled = { code: StatusCode.Cancelled };

/** Records every call, or every attempt of it, and makes itself the parent of what lies behind. */
export const spanInterceptor =
  (telemetry: OperationTelemetry, isAttempt: boolean): Interceptor =>
  (next) =>
  async (call) => {
    const { method, signal, stream } = call;
    const service = method.parent.typeName;
    const operation = telemetry.start(
      `rpc.${isAttempt ? "attempt." : ""}${service}/${method.name}`,
      {
        "rpc.system": "wsrpc",
        "rpc.service": service,
        "rpc.method": method.name,
        "rpc.stream": stream,
      },
      sanitizeTraceCarrier(call.header),
    );
    const release = endOnAbort(operation, signal);
    try {
      const result = await next({ ...call, header: { ...call.header, ...operation.context } });
      if (result.stream) {
        return { ...result, message: traceStreamIterator(result.message, operation, release) };
      }
      release();
      operation.end();
      return result;
    } catch (error) {
      release();
      operation.end(error);
      throw error;
    }
  };

/** Returns what stops listening. An operation ends only once, so the abort wins over its failure. */
function endOnAbort(operation: OperationHandle, signal?: AbortSignal): () => void {
  const end = () => operation.end(cancelled);
  if (signal?.aborted) end();
  signal?.addEventListener("abort", end);
  return () => signal?.removeEventListener("abort", end);
}

/** Passes the responses on and ends the operation with them. */
export async function* traceStreamIterator(
  responses: AsyncIterable<Message>,
  operation: OperationHandle,
  release: () => void,
): AsyncGenerator<Message> {
  let messages = 0;
  // What remains when the reader stops before the end.
  let failure: unknown = cancelled;
  try {
    for await (const response of responses) {
      messages++;
      operation.progress();
      yield response;
    }
    failure = undefined;
  } catch (error) {
    failure = error;
    throw error;
  } finally {
    release();
    operation.event("rpc.stream.closed", { messages, complete: failure === undefined });
    operation.end(failure);
  }
}
