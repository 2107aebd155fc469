/**
 * Whoever has to sign in first gets to these afterwards. Not to "/chat/…": the next one to sign in
 * may be somebody else, who doesn't know the chat.
 */
export const isReturnablePath = (path: string): boolean =>
  /^\/(?:[@+]|join\/|news\/|notifications$)/.test(path);
