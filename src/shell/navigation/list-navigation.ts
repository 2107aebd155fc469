import { useLayoutEffect } from "react";

/** How the keyboard reaches the list that is on screen. */
export type ListNavigation = {
  /** Its chats from top to bottom. */
  readonly keys: readonly string[];
  scrollToIndex(index: number): void;
  open(chatId: string): void;
};

const noList: ListNavigation = { keys: [], scrollToIndex() {}, open() {} };
let current = noList;

/** There is one at a time; what has no list has no keys. */
export const listNavigation = (): ListNavigation => current;

/** For the list that the keyboard goes through, for as long as it is drawn; null while it isn't that. */
export function useListNavigation(navigation: ListNavigation | null): void {
  useLayoutEffect(() => {
    if (!navigation) return;
    current = navigation;
    return () => {
      if (current === navigation) current = noList;
    };
  }, [navigation]);
}
