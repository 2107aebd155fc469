import type { DomainError } from "@proto/ulmera/v1/domain/err_pb";
import type { ErrorScope, UlmeraError } from "@/wire/ulmera-error";

type DetailOf<Scope extends ErrorScope> = Extract<DomainError["detail"], { case: Scope }>["value"];

/** The names of what can go wrong within a scope; none for scopes that say it all. */
export type ErrorKind<Scope extends ErrorScope> =
  DetailOf<Scope> extends { kind: { case?: infer Kind } } ? Extract<Kind, string> : never;

/** How long the service wants no messages to this timeline; null for any other error. */
export function floodWaitSeconds({ domain }: UlmeraError): number | null {
  const detail = domain?.detail;
  if (detail?.case !== "timeline" || detail.value.kind.case !== "floodWait") return null;
  return detail.value.kind.value.retryAfterSeconds;
}
