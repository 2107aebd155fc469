/** As many characters as the service takes. */
export const CHAT_TITLE_MAX = 128;
export const CHAT_ABOUT_MAX = 4096;
