/** How the keyboard reaches the list that is on screen. */
export type ListNavigation = {
  /** Its chats from top to bottom. */
  keys: readonly string[];
  scrollToIndex(index: number): void;
  open(chatId: string): void;
};

/** There is one at a time: whichever list is drawn writes its own members here. */
export const listNavigationHandle: ListNavigation = {
  keys: [],
  scrollToIndex() {},
  open() {},
};
