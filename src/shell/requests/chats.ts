import { createRequest } from "./request";

type AboutChat = { readonly chatId: string };

/** Looks for something in the messages of one chat. */
export const searchChat = createRequest<AboutChat>();
/** Shows what can be set about a chat, and who may do what there. */
export const administerChat = createRequest<AboutChat>();
/** Plans an event of a chat. */
export const planEvent = createRequest<AboutChat>();
/** Shows an event of a chat, which may not be loaded yet. */
export const showEvent = createRequest<AboutChat & { readonly eventId: string }>();
/** Begins a new topic of a forum. */
export const createTopic = createRequest<{ readonly forumId: string }>();
/** Makes a folder of the chat list, with this chat in it if there is one. */
export const createFolder = createRequest<Partial<AboutChat>>();
/** Chooses people to invite to a chat, without those who are there already. */
export const addMembers = createRequest<{
  readonly chatId: string;
  readonly memberIds: ReadonlySet<string>;
  /** Somebody was invited, or added. */
  readonly afterAdding: () => void;
}>();
