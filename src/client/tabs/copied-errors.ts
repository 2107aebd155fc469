/*
 * Turns errors into plain objects that a channel can carry and back into errors on the other side.
 * Both directions walk the cause chain recursively, so a wrapped failure keeps its inner errors,
 * and a domain error regains its own class with code and details.
 */
import type { DomainError } from "@proto/ulmera/v1/domain/err_pb";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";

/** An error as a channel can carry it. */
export type SerializedError = {
  name: string;
  message: string;
  code?: number;
  stack?: string;
  domain?: DomainError;
  cause?: SerializedError;
};

/**
 * Counts causes below the outermost error, so at most nine errors are copied. It also ends a chain
 * whose causes form a circle.
 */
const MOST_CAUSES = 8;

export function serializeError(error: unknown, causesLeft = MOST_CAUSES): SerializedError {
  if (!(error instanceof Error)) return { name: "Error", message: String(error) };
  const { name, message, stack, cause } = error;
  const { code } = error as { code?: unknown };
  return {
    name,
    message,
    stack,
    ...(typeof code === "number" && { code }),
    ...(error instanceof UlmeraError && error.domain && { domain: error.domain }),
    ...(cause !== undefined && causesLeft > 0 && { cause: serializeError(cause, causesLeft - 1) }),
  };
}

/** The error as the other tab had it; that tab has reported it already. */
export function deserializeError(serialized: SerializedError): Error {
  const { name, message, code, stack, domain } = serialized;
  const cause = serialized.cause && deserializeError(serialized.cause);
  const error =
    name === "UlmeraError"
      ? new UlmeraError(code ?? StatusCode.Unknown, message, domain ?? null, cause)
      : Object.assign(new Error(message, cause && { cause }), { name, ...(code && { code }) });
  // A fresh error's stack would point here instead of to where the failure happened.
  if (stack) error.stack = stack;
  // Defined this way the mark is read-only and not enumerable, so spreading or listing the error's
  // keys doesn't show it.
  Object.defineProperty(error, "remoteTelemetry", { value: true });
  return error;
}
