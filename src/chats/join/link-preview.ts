/*
 * Finds out what a typed link leads to, once typing pauses. The text is parsed into a target, a
 * handle or a secret, and 350 ms later lookUp turns that into a LinkPreview or null. The answer is
 * stored with its target, and loading is worked out by comparing the two rather than kept as
 * state.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { User, UserRelation } from "@proto/ulmera/v1/domain/user_pb";
import { useEffect, useMemo, useState } from "react";
import { previewInviteLink, resolveHandleCached } from "@/shell/links/link-previews";
import { type JoinLinkTarget, parseJoinLink } from "@/text/share-links";

/** What a link leads to. */
export type LinkPreview =
  | { kind: "person"; user: User; relation?: UserRelation }
  | { kind: "chat"; chat: Chat }
  | { kind: "invite"; chat: Chat; participantsCount: number; secret: string }
  | { kind: "call"; chat: Chat; participantsInCall: number; secret: string };

/** Null when there is nothing. */
async function lookUp(target: JoinLinkTarget): Promise<LinkPreview | null> {
  if (target.kind === "handle") {
    const { owner, relation } = await resolveHandleCached(target.handle);
    if (owner.case === "user") return { kind: "person", user: owner.value, relation };
    return owner.case === "chat" ? { kind: "chat", chat: owner.value } : null;
  }
  const { secret } = target;
  const { kind } = await previewInviteLink(secret);
  // Covers an answer without a kind as well as one whose chat is unset.
  if (!kind.value?.chat) return null;
  const { chat } = kind.value;
  if (kind.case === "call") {
    return { kind: "call", chat, participantsInCall: kind.value.participantsInCall, secret };
  }
  return { kind: "invite", chat, participantsCount: kind.value.participantsCount, secret };
}

const typingPauseMs = 350;

type Finding = { isLoading: boolean; preview: LinkPreview | null };

/** Looks up what somebody types or pastes. Null while that is no link at all. */
export function useLinkPreview(text: string): Finding | null {
  const parsed = parseJoinLink(text);
  // Strings compare by content, so text that parses to the same target keeps its memo and doesn't
  // restart the pause.
  const meaning = parsed && JSON.stringify(parsed);
  // A new object whenever another link is meant: an answer belongs to the very one it was given to.
  const target = useMemo<JoinLinkTarget | null>(() => meaning && JSON.parse(meaning), [meaning]);
  const [answer, setAnswer] = useState<{ target: JoinLinkTarget; preview: LinkPreview | null }>();
  useEffect(() => {
    if (!target) return;
    let isCurrent = true;
    const timer = setTimeout(async () => {
      // A failed request looks the same as a link to nothing.
      const preview = await lookUp(target).catch(() => null);
      if (isCurrent) setAnswer({ target, preview });
    }, typingPauseMs);
    // Clearing the timer stops a lookup not yet begun; the flag discards the answer of one already
    // under way.
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [target]);
  if (!target) return null;
  // True in the very render where the target changes, before the effect runs, so the preview of
  // the last link never shows under a new one.
  const isLoading = answer?.target !== target;
  return { isLoading, preview: isLoading ? null : answer.preview };
}
