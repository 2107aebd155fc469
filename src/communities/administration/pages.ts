/*
 * Decides which settings pages a chat offers, in which groups and in which order. listPages picks
 * from the fixed entries according to the kind of chat, the user's rights and the waiting
 * requests, and puts in the pages brought by others. A topic gets a short list of its own, every
 * other kind the longer one. Labels are text keys, left for the caller to translate.
 */
import { type Chat, ChatKind, ChatPermission, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import {
  Ban,
  Calendar,
  Crown,
  Hash,
  Link2,
  Lock,
  type LucideIcon,
  Paperclip,
  Settings,
  Shield,
  Trash2,
  UserPlus,
  Users,
} from "lucide-react";
import type { ChatPermissions } from "@/derived/chats/permissions";
import type { TextKey } from "@/i18n/keys";

/** The pages of this folder; others bring more. */
export type PageId =
  | "general"
  | "content"
  | "topics"
  | "events"
  | "access"
  | "members"
  | "roles"
  | "invites"
  | "requests"
  | "bans"
  | "transfer"
  | "delete";

type PageEntry = {
  readonly id: PageId;
  readonly label: TextKey;
  readonly icon: LucideIcon;
  readonly badge?: number;
  readonly destructive?: boolean;
};

/**
 * Pages from elsewhere may have any string as their id, while those of this folder are held to
 * PageId.
 */
type BroughtEntry = Omit<PageEntry, "id"> & { readonly id: string };

type PageGroup = {
  readonly id: "entity" | "people" | "danger";
  readonly label: TextKey;
  readonly items: readonly (PageEntry | BroughtEntry)[];
};

type Facts = {
  /** Absent while it isn't loaded, and after somebody deleted it. */
  readonly chat: Pick<Chat, "kind" | "joinPolicy"> | undefined;
  readonly permissions: Pick<ChatPermissions, "can" | "isOwner">;
  /** How many people ask to be let in. */
  readonly requestCount: number;
  /** Pages that others bring for this chat. */
  readonly brought?: readonly BroughtEntry[];
};

const chatTexts = "ulmera.settings.chat.nav";
const peerTexts = "ulmera.settings.peer";

const general: PageEntry = { id: "general", label: `${chatTexts}.general`, icon: Settings };
const content: PageEntry = {
  id: "content",
  label: `${peerTexts}.contentPolicy.nav`,
  icon: Paperclip,
};
const topics: PageEntry = { id: "topics", label: `${peerTexts}.topics.nav`, icon: Hash };
const events: PageEntry = { id: "events", label: "ulmera.events.section.nav", icon: Calendar };
const access: PageEntry = { id: "access", label: `${peerTexts}.nav.access`, icon: Lock };
const members: PageEntry = { id: "members", label: `${chatTexts}.members`, icon: Users };
const roles: PageEntry = { id: "roles", label: `${chatTexts}.roles`, icon: Shield };
const invites: PageEntry = { id: "invites", label: `${peerTexts}.nav.invites`, icon: Link2 };
const requests: PageEntry = { id: "requests", label: `${peerTexts}.nav.requests`, icon: UserPlus };
const bans: PageEntry = { id: "bans", label: `${peerTexts}.nav.bans`, icon: Ban };
const transfer: PageEntry = {
  id: "transfer",
  label: `${peerTexts}.members.actions.transferOwnership`,
  icon: Crown,
};
/**
 * Has no label, because a topic and other chats word it differently; each use adds its own. The
 * const assertion keeps the id a literal, as PageEntry requires.
 */
const deletion = { id: "delete", icon: Trash2, destructive: true } as const;

/**
 * The id is also the end of the label's key, so a new group needs a text under that name.
 */
const group = (id: PageGroup["id"], items: PageGroup["items"]): PageGroup => ({
  id,
  label: `${peerTexts}.nav.groups.${id}`,
  items,
});

/** The pages that a chat of this kind has for somebody with these rights. */
export function listPages({
  chat,
  permissions,
  requestCount,
  brought = [],
}: Facts): readonly PageGroup[] {
  const { can, isOwner } = permissions;
  // Topics have no people group and no transfer, and waiting requests play no part for them.
  if (chat?.kind === ChatKind.TOPIC) {
    // The right to manage topics is enough to delete one. For other chats, deletion is listed for
    // the owner alone.
    const mayDelete = isOwner || can(ChatPermission.MANAGE_TOPICS);
    const entry: PageEntry = { ...deletion, label: "ulmera.settings.topic.nav.delete" };
    return [
      group("entity", [general, content, ...brought, events]),
      ...(mayDelete ? [group("danger", [entry])] : []),
    ];
  }
  // A chat that isn't loaded is neither topic nor forum, so it gets the longer list without the
  // topics page.
  const isForum = chat?.kind === ChatKind.FORUM;
  // People who already asked must stay reachable after the policy has changed: with an open chat
  // and 3 requests the page is listed with badge 3. With the request policy it is listed even at
  // 0.
  const hasRequests =
    can(ChatPermission.MANAGE_INVITES) &&
    (chat?.joinPolicy === JoinPolicy.REQUEST || requestCount > 0);
  // Brought pages stand just before events, as they do for a topic.
  return [
    group("entity", [general, content, ...(isForum ? [topics] : []), ...brought, events]),
    group("people", [
      access,
      members,
      roles,
      invites,
      ...(hasRequests ? [{ ...requests, badge: requestCount }] : []),
      bans,
    ]),
    ...(isOwner
      ? [group("danger", [transfer, { ...deletion, label: `${chatTexts}.deleteChannel` }])]
      : []),
  ];
}
