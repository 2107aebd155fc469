import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { LucideIcon } from "lucide-react";
import type { ComponentType } from "react";
import type { TextKey } from "@/i18n/keys";
import { type Unsubscribe, ValueStore } from "@/lib/store/value-store";

/** A page of what can be set about a chat. Any room may bring one. */
export type ChatSettingsPage = {
  readonly id: string;
  readonly label: TextKey;
  readonly icon: LucideIcon;
  /** Whether the list names it for this chat, worked out from stores. */
  readonly isListed: (chat: Chat) => boolean;
  /** Drawn in the dialog; loaded on first use when it is a `lazyPart`. */
  readonly Page: ComponentType<{ readonly chatId: string }>;
};

/** Where the list has them, between those of the administration itself; others follow. */
const places = ["soundboard", "call"];

const placeOf = ({ id }: ChatSettingsPage): number => {
  const place = places.indexOf(id);
  return place < 0 ? places.length : place;
};

/** In the order of the list. */
export const chatSettingsPages = new ValueStore<readonly ChatSettingsPage[]>([]);

export function addChatSettingsPage(page: ChatSettingsPage): Unsubscribe {
  const others = chatSettingsPages.get().filter(({ id }) => id !== page.id);
  chatSettingsPages.set([...others, page].sort((a, b) => placeOf(a) - placeOf(b)));
  return () => chatSettingsPages.set(chatSettingsPages.get().filter((other) => other !== page));
}
