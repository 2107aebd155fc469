import { create, toBinary } from "@bufbuild/protobuf";
import { AnySchema, anyPack } from "@bufbuild/protobuf/wkt";
import { type DomainError, DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import type { Status } from "@proto/wsproto/transport/v1/transport_pb";
import { StatusCode } from "@/wire/status-error";

/** A call that the service understands and turns down. */
export class Refusal extends Error {
  override readonly name = "Refusal";

  constructor(
    readonly code: number,
    message: string,
    readonly domain?: DomainError,
  ) {
    super(message);
  }

  get status(): Pick<Status, "code" | "message" | "details"> {
    const details = this.domain
      ? [toBinary(AnySchema, anyPack(DomainErrorSchema, this.domain))]
      : [];
    return { code: this.code, message: this.message, details };
  }
}

const { InvalidArgument, NotFound, AlreadyExists, PermissionDenied } = StatusCode;
const { ResourceExhausted, FailedPrecondition, Unauthenticated } = StatusCode;

/** The status of every refusal. Clients repeat the codes 2, 4 and 14: none of them stands here. */
const codes = {
  auth: { sessionRevoked: Unauthenticated },
  chat: {
    permissionDenied: PermissionDenied,
    banned: PermissionDenied,
    notParticipant: PermissionDenied,
    alreadyParticipant: AlreadyExists,
    topicClosed: FailedPrecondition,
    ownerImmutable: FailedPrecondition,
  },
  timeline: {
    floodWait: ResourceExhausted,
    notAuthor: PermissionDenied,
    contentForbidden: PermissionDenied,
    forwardsProtected: PermissionDenied,
    messageDeleted: NotFound,
    messageNotFound: NotFound,
    notForwardable: FailedPrecondition,
    readersUnavailable: FailedPrecondition,
  },
  invite: {
    invalid: NotFound,
    expired: FailedPrecondition,
    exhausted: FailedPrecondition,
    joinPolicyRestricted: PermissionDenied,
  },
  user: { blocked: PermissionDenied, privacyRestricted: PermissionDenied },
  handle: {
    reserved: FailedPrecondition,
    cooldown: FailedPrecondition,
    frozen: FailedPrecondition,
    taken: AlreadyExists,
  },
  call: { permissionDenied: PermissionDenied },
} as const;

type Codes = typeof codes;
type Detail = DomainError["detail"];
type KindsOf<Scope> = Extract<Detail, { case: Scope }>["value"] extends { kind: infer K }
  ? K
  : never;
/** What a kind says beyond its name; nothing for most. */
type Fields<Scope, Kind> = Partial<
  Omit<Extract<KindsOf<Scope>, { case: Kind }> extends { value: infer V } ? V : never, `$${string}`>
>;

/** A refusal by the scope and the kind that the client tells the user about. */
export function refuse<Scope extends keyof Codes, Kind extends keyof Codes[Scope] & string>(
  scope: Scope,
  kind: Kind,
  fields?: Fields<Scope, Kind>,
): Refusal {
  const detail = { case: scope, value: { kind: { case: kind, value: fields ?? {} } } };
  const domain = create(DomainErrorSchema, { detail } as object);
  const words = kind.replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`);
  return new Refusal(codes[scope][kind] as number, `${scope}: ${words}`, domain);
}

const plain =
  (code: number, scope: "validation" | "notFound" | "media" | "call") => (message: string) =>
    new Refusal(
      code,
      message,
      create(DomainErrorSchema, { detail: { case: scope, value: {} } } as object),
    );

/** A bad, missing or too long field. */
export const invalid = plain(InvalidArgument, "validation");
/** An unknown id or handle. */
export const notFound = plain(NotFound, "notFound");
/** An upload that is unknown, expired or incomplete. */
export const badUpload = plain(FailedPrecondition, "media");
export const callRefused = plain(FailedPrecondition, "call");

/** No access token, or one that is malformed or expired: the client gets a new one. */
export const unauthenticated = () => new Refusal(Unauthenticated, "no valid access token");
export const notForGuests = () => new Refusal(PermissionDenied, "not for guests of a call");
export const unimplemented = () => new Refusal(StatusCode.Unimplemented, "not available here yet");

export const tooOften = (retryAfterSeconds: number) =>
  new Refusal(
    ResourceExhausted,
    "too often",
    create(DomainErrorSchema, { detail: { case: "rateLimit", value: { retryAfterSeconds } } }),
  );
