import { isRecord } from "@/lib/is-record";
import type { ApiOperation } from "./api-paths";
import { IamAuthError, type IamResult, iamErrorFromResponse } from "./iam-error";

/**
 * What a caller gives an operation. Its members carry the names of the table in camel case:
 * `sessionId` fills both a `{session_id}` of the path and a `session_id` of the body.
 */
export type OperationInput = object;

/** An answer of the service with its body read; undefined when that is no JSON. */
export type IamAnswer = { ok: boolean; status: number; headers: Headers; body: unknown };

const camelCase = (name: string) =>
  name.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase());

const parameter = /\{(\w+)\}/g;

function pick(names: readonly string[], input: object): [string, unknown][] {
  const given = input as Record<string, unknown>;
  return names.map((name) => [name, given[camelCase(name)]]);
}

/** The members that aren't parameters of the path, under the caller's own names. */
function asGiven(operation: ApiOperation, input: object): [string, unknown][] {
  const inPath = [...operation.path.matchAll(parameter)].map(([, name = ""]) => camelCase(name));
  return Object.entries(input).filter(([name]) => !inPath.includes(name));
}

const members = (
  operation: ApiOperation,
  names: readonly string[] | "as given",
  input: object,
): [string, unknown][] => (names === "as given" ? asGiven(operation, input) : pick(names, input));

export function operationUrl(
  baseUrl: string,
  operation: ApiOperation,
  input: OperationInput = {},
): string {
  const given = input as Record<string, unknown>;
  const path = operation.path.replace(parameter, (_, name: string) =>
    encodeURIComponent(String(given[camelCase(name)])),
  );
  const query = new URLSearchParams();
  for (const [name, value] of members(operation, operation.query ?? [], input)) {
    if (value !== undefined && value !== null) query.append(name, String(value));
  }
  return `${baseUrl.replace(/\/$/, "")}${path}${query.size > 0 ? `?${query}` : ""}`;
}

/** The JSON body; none when the operation has none or the caller gives nothing. */
export function operationBody(operation: ApiOperation, input?: OperationInput): string | undefined {
  if (!input || !(operation.body || operation.orNull)) return undefined;
  const optional = members(operation, operation.body ?? [], input);
  const always = pick(operation.orNull ?? [], input).map(([name, value]) => [name, value ?? null]);
  return JSON.stringify(Object.fromEntries([...optional, ...always]));
}

const isMissing = (value: unknown) => value === undefined || value === null || value === "";

/** What the caller gets of an answer: the members it needs, or the error. */
export function operationResult<Data>(operation: ApiOperation, answer: IamAnswer): IamResult<Data> {
  const { errors, gives, missing } = operation;
  const { ok, status, body } = answer;
  if (!ok) return { data: null, error: iamErrorFromResponse(errors, status, body) };
  if (!gives) return { data: (body ?? null) as Data, error: null };
  const given = isRecord(body) ? body : {};
  const data: Record<string, unknown> = {};
  for (const [name, source] of Object.entries(gives)) {
    if (typeof source !== "string") {
      data[name] = given[source[0]] ?? source[1];
    } else if (missing && isMissing(given[source])) {
      const code = errors === "invites" ? "invite_unexpected_response" : "invalid_response";
      return { data: null, error: new IamAuthError(missing, code, status) };
    } else {
      data[name] = given[source];
    }
  }
  return { data: data as Data, error: null };
}
