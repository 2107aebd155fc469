import { fromBinary } from "@bufbuild/protobuf";
import { AnySchema, anyUnpack } from "@bufbuild/protobuf/wkt";
import { type DomainError, DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { StatusCode, WsStatusError } from "./status-error";

export type ErrorScope = NonNullable<DomainError["detail"]["case"]>;

/** The client's one error: a status code, and what the service itself says went wrong. */
export class UlmeraError extends Error {
  // Errors copied between tabs are known by this name.
  override readonly name = "UlmeraError";

  constructor(
    /** gRPC numbering; −1 is an upload that was aborted here. */
    readonly code: number,
    message: string,
    readonly domain: DomainError | null = null,
    cause?: unknown,
  ) {
    super(message, cause === undefined ? undefined : { cause });
  }

  static from(error: unknown): UlmeraError {
    if (error instanceof UlmeraError) return error;
    if (error instanceof WsStatusError) {
      return new UlmeraError(error.code, error.message, decodeDomain(error), error);
    }
    if (error instanceof Error) {
      return new UlmeraError(StatusCode.Unknown, error.message, null, error);
    }
    return new UlmeraError(StatusCode.Unknown, String(error));
  }

  get scope(): ErrorScope | null {
    return this.domain?.detail.case ?? null;
  }

  get kind(): string | null {
    const detail = this.domain?.detail.value;
    return detail && "kind" in detail ? (detail.kind.case ?? null) : null;
  }

  get retryAfterSeconds(): number | null {
    const detail = this.domain?.detail;
    return detail?.case === "rateLimit" ? detail.value.retryAfterSeconds : null;
  }

  /** When the handle may be changed again; null also when the service doesn't say. */
  get handleCooldownUntilMs(): number | null {
    const detail = this.domain?.detail;
    if (detail?.case !== "handle" || detail.value.kind.case !== "cooldown") return null;
    const { untilMs } = detail.value.kind.value;
    return untilMs === undefined ? null : Number(untilMs);
  }

  /** The invite, link or request that was asked for no longer exists. */
  get isInviteGone(): boolean {
    if (this.scope === "notFound") return true;
    return this.scope === "invite" && ["invalid", "expired", "exhausted"].includes(this.kind ?? "");
  }
}

/** The domain error among the details of a status; null when there is none that can be read. */
export function decodeDomain(error: unknown): DomainError | null {
  if (!(error instanceof WsStatusError)) return null;
  for (const detail of error.details) {
    try {
      const domain = anyUnpack(fromBinary(AnySchema, detail), DomainErrorSchema);
      if (domain) return domain;
    } catch {
      // A detail that can't be read costs only itself.
    }
  }
  return null;
}
