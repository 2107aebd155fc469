/*
 * Turns a link into a card for a person or a chat, a notice that the link is dead, or the fallback
 * from the caller. A preview that can be resolved at once is used from the first render; otherwise
 * a spinner stands there while an effect loads it. The component then picks what to draw by the
 * shape of the preview.
 */
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { Unlink } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { openParsedLink } from "@/shell/links/open-link";
import { cn } from "@/ui/cn";
import { Spinner } from "@/ui/controls/Spinner";
import { focusRing } from "@/ui/controls/styles";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { ChatPreviewCard } from "@/widgets/chat-preview/ChatPreviewCard";
import { loadJoinLinkPreview, type PlaceLink, resolveJoinLinkPreview } from "./join-link-preview";

type Props = {
  link: PlaceLink;
  /** Stands there when the link leads to nothing that a card could show. */
  fallback: ReactNode;
};

/** The person or chat that a link leads to, or why it is dead. */
export function BubbleJoinLinkCard({ link, fallback }: Props) {
  const translate = useTranslate();
  // The initialiser runs only on mount, so a new link in the same instance would keep the old
  // preview. LinkCard avoids this by giving the card a key made from the link.
  const [preview, setPreview] = useState(() => resolveJoinLinkPreview(link));
  const isKnown = preview !== null;
  useEffect(() => {
    if (isKnown) return;
    // Once the effect is cleaned up, a late answer no longer sets the state.
    let isCurrent = true;
    void loadJoinLinkPreview(link).then((found) => {
      if (isCurrent) setPreview(found);
    });
    return () => {
      isCurrent = false;
    };
  }, [link, isKnown]);

  if (preview === null) return <Spinner className="my-2 opacity-(--meta-opacity)" />;
  // The text "nothing" must be ruled out before the checks with "in", which throw a TypeError on a
  // string.
  if (preview === "nothing") return fallback;
  if ("dead" in preview) {
    return (
      <p className="mt-1 mb-1.5 flex items-center gap-2 rounded-sm border border-foreground/30 border-dashed px-2.5 py-2 text-[0.8125rem]">
        <Unlink aria-hidden="true" className="size-4 shrink-0 stroke-2" />
        {translate(preview.dead)}
      </p>
    );
  }
  if ("person" in preview) {
    return <BubblePersonCard user={preview.person} onOpen={() => void openParsedLink(link)} />;
  }
  return (
    <div className="w-66 max-w-full pt-1 pb-0.5">
      <ChatPreviewCard variant="bubble" {...preview} />
    </div>
  );
}

/**
 * The handle gets its own line only beside a display name; without one, the name line stands
 * alone.
 */
function BubblePersonCard({ user, onOpen }: { user: User; onOpen: () => void }) {
  return (
    <button
      type="button"
      onClick={onOpen}
      className={cn(
        "-mx-1 flex w-66 max-w-full items-center gap-3 rounded-lg px-1 py-1 text-left hover:bg-tint-hover",
        focusRing,
      )}
    >
      <UserAvatar user={user} size="md" />
      <span className="min-w-0 flex-1">
        <DisplayName user={user} className="font-bold text-base" />
        {user.displayName && user.handle && (
          <span className="block truncate text-xs opacity-(--meta-opacity)">@{user.handle}</span>
        )}
      </span>
    </button>
  );
}
