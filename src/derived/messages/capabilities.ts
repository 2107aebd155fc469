import { type Chat, ChatKind, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import type { Maybe } from "@/text/records";

/** What the user may do in a chat, as screens ask for it. */
export type ChatCapabilities = {
  readonly canSend: boolean;
  readonly canAttachPhotoVideo: boolean;
  readonly canAttachFile: boolean;
  readonly canAttachMusic: boolean;
  readonly canVoice: boolean;
  readonly canVideoNote: boolean;
  readonly canPoll: boolean;
  readonly canTodo: boolean;
  readonly canReact: boolean;
  readonly canPin: boolean;
  readonly canDeleteOthers: boolean;
  readonly canForward: boolean;
  readonly canSchedule: boolean;
  readonly canDraft: boolean;
  readonly canCreateEvent: boolean;
};

export const DEFAULT_CHAT_CAPABILITIES: ChatCapabilities = {
  canSend: true,
  canAttachPhotoVideo: true,
  canAttachFile: true,
  canAttachMusic: true,
  canVoice: true,
  canVideoNote: true,
  canPoll: true,
  canTodo: true,
  canReact: true,
  canPin: true,
  canDeleteOthers: true,
  canForward: true,
  canSchedule: true,
  canDraft: true,
  canCreateEvent: true,
};

/** "minimal" is the chat beside a call. */
export type CapabilityVariant = "full" | "minimal";

/** What decides them. Without a policy everything is allowed. */
export type CapabilityFacts = {
  readonly chat: Maybe<Chat>;
  readonly can: (right: ChatPermission) => boolean;
  readonly isGuest: boolean;
  /** The messages belong to a closed topic. Those of its call don't. */
  readonly isClosed?: boolean;
  /** The user only looks at the chat: whoever doesn't belong to it can do nothing but read. */
  readonly isPeek?: boolean;
  readonly policy: Maybe<{
    readonly forbidden: readonly ContentKind[];
    readonly forbidForwardsOut: boolean;
  }>;
};

export const canManageEvents = (
  chat: Maybe<Chat>,
  can: (right: ChatPermission) => boolean,
): boolean => chat?.kind === ChatKind.DIRECT || can(ChatPermission.MANAGE_EVENTS);

export function chatCapabilities(
  { chat, can, isGuest, isClosed = false, isPeek = false, policy }: CapabilityFacts,
  variant: CapabilityVariant = "full",
): ChatCapabilities {
  const isFull = variant === "full";
  const isPersonal = chat?.kind === ChatKind.DIRECT || chat?.kind === ChatKind.SAVED;
  const hasRight = (right: ChatPermission) => isPersonal || can(right);
  // In a channel the right itself counts, whatever else a chat allows.
  const canPost = chat?.kind !== ChatKind.CHANNEL || can(ChatPermission.POST_MESSAGES);
  const canSend = !isPeek && canPost && (!isClosed || can(ChatPermission.MANAGE_TOPICS));
  const canSendAny = (...kinds: ContentKind[]) =>
    isFull &&
    canSend &&
    (can(ChatPermission.OVERRIDE_CONTENT_POLICY) ||
      kinds.some((kind) => !policy?.forbidden.includes(kind)));
  const isMember = isFull && !isGuest;
  return {
    canSend,
    canAttachPhotoVideo: canSendAny(ContentKind.PHOTO, ContentKind.VIDEO),
    canAttachFile: canSendAny(ContentKind.FILE),
    canAttachMusic: canSendAny(ContentKind.MUSIC),
    canVoice: canSendAny(ContentKind.VOICE),
    canVideoNote: canSendAny(ContentKind.VIDEO_NOTE),
    canPoll: isMember && !!chat && !isPersonal && canSendAny(ContentKind.POLL),
    canTodo: isMember && canSendAny(ContentKind.TODO),
    canReact: !isPeek,
    canPin: isMember && hasRight(ChatPermission.PIN_MESSAGES),
    canDeleteOthers: hasRight(ChatPermission.MANAGE_MESSAGES),
    canForward: isMember && !isPeek && !policy?.forbidForwardsOut,
    canSchedule: isMember && canSend,
    canDraft: isMember,
    canCreateEvent: isMember && canManageEvents(chat, can),
  };
}
