/*
 * Puts a small icon before the name of a chat, looked up by its kind, and draws nothing for a kind
 * whose entry is null.
 */
import {
  Bookmark,
  Bot,
  type LucideIcon,
  Megaphone,
  MessageSquareText,
  MessagesSquare,
  Users,
} from "lucide-react";
import type { PeerKind } from "@/text/chat-names";
import { cn } from "@/ui/cn";
import { quietRowText } from "./row-text";

/**
 * The `Record` type demands an entry for every `PeerKind`, so a new kind won't compile until it
 * has an icon or null.
 */
const icons: Record<PeerKind, LucideIcon | null> = {
  saved: Bookmark,
  private: null,
  bot: Bot,
  group: Users,
  channel: Megaphone,
  forum: MessagesSquare,
  topic: MessageSquareText,
};

/** What kind of chat it is, before its name; people need none. */
export function PeerKindIcon({ kind, className }: { kind: PeerKind; className?: string }) {
  const Icon = icons[kind];
  return (
    Icon && (
      <Icon
        aria-hidden="true"
        className={cn("size-3.5 shrink-0 stroke-2", quietRowText, className)}
      />
    )
  );
}
