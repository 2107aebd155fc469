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
