import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { Interceptor, RpcCall } from "../rpc-call";
import { StatusCode, WsStatusError } from "../status-error";

export const RETRY_DELAYS_MS = [400, 1200, 3000];

const readingMethod = /^(Get|Search|List|Export|Resolve|Fetch)/;

/** The server may get the call twice: it only reads, or carries an id that shows the repeat. */
export function isIdempotentCall(call: RpcCall): boolean {
  if (call.stream) return false;
  const { randomId } = call.message as { randomId?: Uuid };
  return Boolean(randomId?.value.length) || readingMethod.test(call.method.name);
}

/** The server didn't get to answer. */
export function isRetryableError(error: unknown): boolean {
  if (!(error instanceof WsStatusError)) return true;
  return error.code === StatusCode.Unavailable || error.code === StatusCode.DeadlineExceeded;
}

export const retryInterceptor: Interceptor = (next) => async (call) => {
  if (!isIdempotentCall(call)) return next(call);
  for (const delay of RETRY_DELAYS_MS) {
    try {
      return await next(call);
    } catch (error) {
      if (!isRetryableError(error)) throw error;
    }
    await new Promise((resolve) => setTimeout(resolve, delay));
  }
  return next(call);
};
