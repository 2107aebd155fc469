import { createRequest } from "./request";

/** Joins the call of a chat, or begins one. */
export const startCall = createRequest<{ readonly chatId: string }>();
