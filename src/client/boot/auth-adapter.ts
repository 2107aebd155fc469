import type { IamClient } from "@/identity/iam-client";
import type { SessionRecord } from "@/identity/session/session-record";
import type { Unsubscribe } from "@/lib/store/value-store";
import type { RpcAuth } from "@/wire/interceptors/auth";

/** What a client asks about the session that it works for. */
export type AuthAdapter = RpcAuth & {
  getSelfId(): string | null;
  /** Calls back with the user's id at every change of the session, and once at the start. */
  onChange(listener: (userId: string | null) => void): Unsubscribe;
};

/** The session of the page. */
export function createAuthAdapter({ auth }: Pick<IamClient, "auth">): AuthAdapter {
  let session: SessionRecord | null = null;
  auth.onAuthStateChange((_, current) => {
    session = current;
  });
  return {
    getToken: () => session?.access_token ?? null,
    getSelfId: () => session?.user.id ?? null,
    onChange: (listener) =>
      auth.onAuthStateChange((_, current) => listener(current?.user.id ?? null)).unsubscribe,
    async refresh() {
      const before = session?.access_token;
      const renewed = await auth.refreshSession();
      return renewed !== null && renewed.access_token !== before;
    },
  };
}
