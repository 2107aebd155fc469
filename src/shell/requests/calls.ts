import { createRequest } from "./request";

type OfChat = { readonly chatId: string };

/** Joins the call of a chat, or begins one: a person who is called alone is rung. */
export const startCall = createRequest<OfChat>();
/** Joins a call that others come to by themselves, such as a meeting: who is early waits there. */
export const joinCall = createRequest<OfChat>();
/** Leaves the call of a chat that the user is in. */
export const leaveCall = createRequest<OfChat>();
/** Leaves the call of this page, whosever it is. `done` comes once the service knows, or couldn't be told. */
export const leaveRunningCall = createRequest<{ readonly done: () => void }>();
/** Brings the running call back to the screen. */
export const showCall = createRequest<OfChat>();
/** Joins the call behind an invitation link. `done` gets the error when that didn't work. */
export const joinCallByLink = createRequest<{
  readonly secret: string;
  readonly done: (error?: unknown) => void;
}>();
