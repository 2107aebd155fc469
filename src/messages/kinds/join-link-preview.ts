/*
 * Finds out what a link to a person or a chat leads to, in one shape for handles and secrets
 * alike. `resolveJoinLinkPreview` answers at once from the cache, while `loadJoinLinkPreview`
 * asks. Both pass answers through the same two converters, so a link gives the same preview either
 * way. Failed requests become values as well: a secret gets a reason to show, a handle just
 * "nothing".
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import type { PreviewLinkResponse } from "@proto/ulmera/v1/rpc/invite_pb";
import type { ResolveHandleResponse } from "@proto/ulmera/v1/rpc/user_pb";
import type { TextKey } from "@/i18n/keys";
import { permanentLinkErrorKey } from "@/shell/links/join-errors";
import {
  cachedLinkPreview,
  previewInviteLink,
  resolveHandleCached,
} from "@/shell/links/link-previews";
import type { JoinLinkTarget } from "@/text/share-links";

/** A link to a person or a chat; calls have a card of their own. */
export type PlaceLink = Exclude<JoinLinkTarget, { kind: "call" }>;

export type JoinLinkPreview =
  | { readonly person: User }
  | { readonly chat: Chat; readonly participantsCount?: number; readonly secret?: string }
  /** The text that says why nobody gets in this way. */
  | { readonly dead: TextKey }
  | "nothing";

function previewOfHandle({ owner }: ResolveHandleResponse): JoinLinkPreview {
  // An owner that is neither a user nor a chat, or isn't set, ends as "nothing".
  if (owner.case === "user") return { person: owner.value };
  return owner.case === "chat" ? { chat: owner.value } : "nothing";
}

function previewOfInvite({ kind }: PreviewLinkResponse, secret: string): JoinLinkPreview {
  // The case can be "chat" while the chat itself is missing, so both are checked.
  if (kind.case !== "chat" || !kind.value.chat) return "nothing";
  const { chat, participantsCount } = kind.value;
  return { chat, participantsCount, secret };
}

/**
 * Where the error has no text of its own a general one steps in, so `dead` is never empty-handed.
 */
const deadLink = (error: unknown): JoinLinkPreview => ({
  dead: permanentLinkErrorKey(error) ?? "ulmera.left.joinLink.reasons.unavailable",
});

/** What is known already; null when somebody has to ask. */
export function resolveJoinLinkPreview(link: PlaceLink): JoinLinkPreview | null {
  if (link.kind === "handle") {
    const known = cachedLinkPreview("handle", link.handle);
    // Null means not asked yet, whereas "nothing" is an answer and needs no further request.
    if (!known) return null;
    return "value" in known ? previewOfHandle(known.value) : "nothing";
  }
  const known = cachedLinkPreview("secret", link.secret);
  if (!known) return null;
  return "value" in known ? previewOfInvite(known.value, link.secret) : deadLink(known.error);
}

export async function loadJoinLinkPreview(link: PlaceLink): Promise<JoinLinkPreview> {
  if (link.kind === "handle") {
    return resolveHandleCached(link.handle).then(previewOfHandle, () => "nothing");
  }
  const { secret } = link;
  // As the second argument of `then`, `deadLink` gets a failed request but not an error thrown by
  // `previewOfInvite`.
  return previewInviteLink(secret).then((answer) => previewOfInvite(answer, secret), deadLink);
}
