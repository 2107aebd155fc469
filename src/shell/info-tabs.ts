import type { LucideIcon } from "lucide-react";
import type { ComponentType } from "react";
import type { UlmeraClient } from "@/client/current-client";
import type { TextKey } from "@/i18n/keys";
import { type Unsubscribe, ValueStore } from "@/lib/store/value-store";

export type InfoTabProps = {
  readonly chatId: string;
  readonly timelineId: string;
  /** What scrolls, with more than the tab in it. */
  readonly scroller: HTMLElement;
  /** The room that the tab has, in pixels; without it that of the panel beside the chat. */
  readonly width?: number;
  /** Makes way for the chat, before it goes to one of its messages. */
  readonly onBeforeJump?: () => void;
};

/** A tab of what belongs to a chat. Any room may bring one; the profile of a person shows them too. */
export type InfoTab = {
  /** Its name in the address too. */
  readonly id: string;
  readonly label: TextKey;
  readonly icon: LucideIcon;
  /** Only chats of several people have it. */
  readonly isOfGroups?: boolean;
  /** Nobody sees it who only looks at the chat. */
  readonly isForMembers?: boolean;
  /** Loads what it shows, whenever it is opened. */
  readonly load?: (client: UlmeraClient, chatId: string) => void;
  /** Loaded on first use when it is a `lazyPart`. */
  readonly Content: ComponentType<InfoTabProps>;
};

/** Where the strip has them; tabs that it doesn't name follow. */
const places = [
  "members",
  "threads",
  "events",
  "media",
  "links",
  "files",
  "voice",
  "music",
  "polls",
  "checklists",
];

const placeOf = ({ id }: InfoTab): number => {
  const place = places.indexOf(id);
  return place < 0 ? places.length : place;
};

/** In the order of the strip. */
export const infoTabs = new ValueStore<readonly InfoTab[]>([]);

export function addInfoTab(tab: InfoTab): Unsubscribe {
  const others = infoTabs.get().filter(({ id }) => id !== tab.id);
  infoTabs.set([...others, tab].sort((a, b) => placeOf(a) - placeOf(b)));
  return () => infoTabs.set(infoTabs.get().filter((other) => other !== tab));
}
