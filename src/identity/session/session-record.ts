import { isRecord } from "@/lib/is-record";

export type IamUser = {
  id: string;
  email?: string | null;
  name?: string | null;
  kind?: string;
  status?: string;
  [member: string]: unknown;
};

/** Tokens as the service gives them. */
export type TokenSet = {
  access_token: string;
  refresh_token?: string | null;
  token_type: string;
  /** Seconds. */
  expires_in: number;
};

/** The signed-in user's session, as it lies in storage and is shared by the tabs. */
export type SessionRecord = {
  /** A JWT whose payload names the service's id of this session as `sid`. */
  access_token: string;
  /** Without it the session ends with its access token. */
  refresh_token?: string;
  token_type: string;
  /** Milliseconds since the epoch. */
  expires_at: number;
  user: IamUser;
};

const isText = (value: unknown): value is string => typeof value === "string" && value !== "";

const isUser = (value: unknown): value is IamUser => isRecord(value) && isText(value.id);

export function isSessionRecord(value: unknown): value is SessionRecord {
  return (
    isRecord(value) &&
    isText(value.access_token) &&
    (value.refresh_token === undefined || typeof value.refresh_token === "string") &&
    isText(value.token_type) &&
    Number.isFinite(value.expires_at) &&
    isUser(value.user)
  );
}

export function isTokenSet(value: unknown): value is TokenSet {
  return (
    isRecord(value) &&
    isText(value.access_token) &&
    isText(value.token_type) &&
    Number.isFinite(value.expires_in) &&
    Number(value.expires_in) > 0
  );
}

export function toSessionRecord(tokens: TokenSet, user: IamUser): SessionRecord {
  return {
    access_token: tokens.access_token,
    // A null would make the stored record invalid at the next start.
    refresh_token: tokens.refresh_token ?? undefined,
    token_type: tokens.token_type,
    expires_at: Date.now() + tokens.expires_in * 1000,
    user,
  };
}

/**
 * The session in an answer of the service, or null when it can't be used. A refresh may carry the
 * tokens without the wrapping `session`, and leave out the user that it doesn't change.
 */
export function sessionFromAnswer(body: unknown, currentUser?: IamUser): SessionRecord | null {
  if (!isRecord(body)) return null;
  const tokens = body.session ?? body;
  const user = body.user ?? currentUser;
  return isTokenSet(tokens) && isUser(user) ? toSessionRecord(tokens, user) : null;
}

export function userFromAnswer(body: unknown): IamUser | null {
  return isRecord(body) && isUser(body.user) ? body.user : null;
}
