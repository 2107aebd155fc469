import type { PreviewLinkResponse } from "@proto/ulmera/v1/rpc/invite_pb";
import type { ResolveHandleResponse } from "@proto/ulmera/v1/rpc/user_pb";
import { type UlmeraClient, ulmera } from "@/client/current-client";
import { SingleFlight } from "@/lib/single-flight";
import { permanentLinkErrorKey } from "./join-errors";

const mostAttempts = 3;
const pauseMs = 1000;

export type KnownPreview<Answer> = { value: Answer } | { error: unknown };

/**
 * What was found out about links, so that one that stands in many messages is asked for once. An
 * error is kept only when asking again can't help.
 */
class PreviewCache {
  readonly #known = new Map<string, KnownPreview<unknown>>();
  readonly #running = new SingleFlight<unknown>();

  known<Answer>(key: string): KnownPreview<Answer> | null {
    return (this.#known.get(key) as KnownPreview<Answer> | undefined) ?? null;
  }

  async resolve<Answer>(
    key: string,
    fetch: () => Promise<Answer>,
    isPermanent: (error: unknown) => boolean,
  ): Promise<Answer> {
    const known = this.known<Answer>(key);
    if (known && "error" in known) throw known.error;
    if (known) return known.value;
    const run = () => this.#fetch(key, fetch, isPermanent);
    return this.#running.run(key, run) as Promise<Answer>;
  }

  async #fetch(
    key: string,
    fetch: () => Promise<unknown>,
    isPermanent: (error: unknown) => boolean,
  ): Promise<unknown> {
    for (let attempt = 1; ; attempt++) {
      try {
        const value = await fetch();
        this.#known.set(key, { value });
        return value;
      } catch (error) {
        if (isPermanent(error)) this.#known.set(key, { error });
        if (isPermanent(error) || attempt === mostAttempts) throw error;
      }
      await new Promise((resolve) => setTimeout(resolve, pauseMs * attempt));
    }
  }
}

/** Answers say what the asking user may do with a person: the next user has to ask anew. */
const caches = new WeakMap<UlmeraClient, PreviewCache>();

function currentCache(): PreviewCache {
  const client = ulmera();
  const cache = caches.get(client) ?? new PreviewCache();
  caches.set(client, cache);
  return cache;
}

/** The chat or call behind the secret of an invite link. */
export function previewInviteLink(secret: string): Promise<PreviewLinkResponse> {
  const { invites } = ulmera();
  const isPermanent = (error: unknown) => permanentLinkErrorKey(error) !== null;
  return currentCache().resolve(`s:${secret}`, () => invites.previewLink(secret), isPermanent);
}

/** Whoever has the handle. Somebody else may take one that nobody has. */
export function resolveHandleCached(handle: string): Promise<ResolveHandleResponse> {
  const { users } = ulmera();
  return currentCache().resolve(
    `h:${handle}`,
    () => users.resolveHandle(handle),
    () => false,
  );
}

type PreviewOf = { handle: ResolveHandleResponse; secret: PreviewLinkResponse };

/** What is known already, for a first drawing without a loading state. */
export const cachedLinkPreview = <Kind extends keyof PreviewOf>(
  kind: Kind,
  text: string,
): KnownPreview<PreviewOf[Kind]> | null =>
  currentCache().known(`${kind === "handle" ? "h" : "s"}:${text}`);
