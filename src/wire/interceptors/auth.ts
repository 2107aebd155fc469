import { SingleFlight } from "@/lib/single-flight";
import type { Interceptor, RpcCall } from "../rpc-call";
import { StatusCode, WsStatusError } from "../status-error";
import { UlmeraError } from "../ulmera-error";

export type RpcAuth = {
  /** The access token, while somebody is signed in. */
  getToken(): string | null | undefined;
  /** True when a new token is in place. */
  refresh?(): Promise<boolean>;
};

/** "revoked": the server ended the session. "rejected": it refuses the token, and there is no newer one. */
export type AuthLostReason = "revoked" | "rejected";
export type AuthLostListener = (reason: AuthLostReason, sessionId: string) => void;

/**
 * Signs every call. A refused one is repeated once with a new token; calls that are refused
 * together share the refresh. Streams are refused while they are read, which is their reader's to
 * handle.
 */
export function authInterceptor(auth: RpcAuth, onAuthLost?: AuthLostListener): Interceptor {
  const refreshes = new SingleFlight<boolean>();
  const refresh = () => refreshes.run("", async () => (await auth.refresh?.()) ?? false);

  return (next) => async (call) => {
    try {
      return await next(signed(call, auth.getToken()));
    } catch (error) {
      if (!isUnauthenticated(error) || call.stream) throw error;
      const isRevoked = isSessionRevoked(error);
      if (isRevoked || !(await refresh())) {
        onAuthLost?.(isRevoked ? "revoked" : "rejected", "");
        throw error;
      }
    }
    return next(signed(call, auth.getToken()));
  };
}

function signed(call: RpcCall, token: string | null | undefined): RpcCall {
  const { authorization: _, ...header } = call.header;
  return { ...call, header: token ? { ...header, authorization: `Bearer ${token}` } : header };
}

const isUnauthenticated = (error: unknown) =>
  error instanceof WsStatusError && error.code === StatusCode.Unauthenticated;

function isSessionRevoked(error: unknown): boolean {
  const { scope, kind } = UlmeraError.from(error);
  return scope === "auth" && kind === "sessionRevoked";
}
