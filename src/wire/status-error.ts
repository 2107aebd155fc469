/** Status codes of calls, in gRPC numbering; only those that the code names. */
export const StatusCode = {
  Ok: 0,
  Cancelled: 1,
  Unknown: 2,
  InvalidArgument: 3,
  DeadlineExceeded: 4,
  NotFound: 5,
  AlreadyExists: 6,
  PermissionDenied: 7,
  ResourceExhausted: 8,
  FailedPrecondition: 9,
  OutOfRange: 11,
  Unimplemented: 12,
  Internal: 13,
  Unavailable: 14,
  Unauthenticated: 16,
} as const;

/** The transport's one error: how a call or the connection ended. */
export class WsStatusError extends Error {
  override readonly name = "WsStatusError";

  constructor(
    readonly code: number,
    message: string,
    /** Each one a serialized google.protobuf.Any. */
    readonly details: readonly Uint8Array[] = [],
  ) {
    super(message);
  }
}
