import { ValueStore } from "@/lib/store/value-store";

export type LeftContent = "chats" | "search" | "forumTopics";

export const CREATE_KINDS = ["group", "channel", "forum", "private", "join"] as const;
/** What the flow for new chats makes; "join" enters an existing one by its link. */
export type CreateKind = (typeof CREATE_KINDS)[number];

/** Where the user is in the signed-in app. Chats are given by their ids. */
export type NavigationState = {
  /** What the left column lists. */
  readonly content: LeftContent;
  readonly searchQuery: string;
  /** The search is limited to this chat. */
  readonly searchScopeChatId: string | null;
  /** A folder or one of the lists that aren't folders; null for all chats. */
  readonly activeFolderId: string | null;
  readonly selectedChatId: string | null;
  /** The row that the keyboard has reached. */
  readonly navHighlightKey: string | null;
  /** The forum whose topics the left column lists. */
  readonly forumId: string | null;
  readonly isHubOpen: boolean;
  readonly isSettingsOpen: boolean;
  /** The page of the settings; without one they open where they were closed. */
  readonly settingsCategory?: string;
  /** The chat whose administration dialog is open. */
  readonly peerSettingsChatId: string | null;
  readonly isCreatePeerOpen: boolean;
  readonly createPeerKind: CreateKind;
};

export const startOfNavigation: NavigationState = {
  content: "chats",
  searchQuery: "",
  searchScopeChatId: null,
  activeFolderId: null,
  selectedChatId: null,
  navHighlightKey: null,
  forumId: null,
  isHubOpen: true,
  isSettingsOpen: false,
  peerSettingsChatId: null,
  isCreatePeerOpen: false,
  createPeerKind: "private",
};

/** Screens read it and change it only through the actions of this folder. */
export const navigationState = new ValueStore(startOfNavigation);

export function changeNavigation(changes: Partial<NavigationState>): void {
  navigationState.set({ ...navigationState.get(), ...changes });
}

/** A part of the state that wakes its listeners only when that part changes. */
function part<T>(pick: (state: NavigationState) => T): Omit<ValueStore<T>, "set"> {
  const value = new ValueStore(pick(navigationState.get()));
  navigationState.listen((state) => value.set(pick(state)));
  return value;
}

export const selectedChatIdAtom = part((state) => state.selectedChatId);
export const isHubOpenAtom = part((state) => state.isHubOpen);
/** Something stands in the main column. */
export const hasMainContent = part((state) => state.selectedChatId !== null || state.isHubOpen);
export const leftContentAtom = part((state) => state.content);
export const searchScopeAtom = part((state) => state.searchScopeChatId);
export const isSettingsOpenAtom = part((state) => state.isSettingsOpen);
export const settingsCategoryAtom = part((state) => state.settingsCategory);
export const peerSettingsChatIdAtom = part((state) => state.peerSettingsChatId);
export const isCreatePeerOpenAtom = part((state) => state.isCreatePeerOpen);

export const setLeftContent = (content: LeftContent): void =>
  changeNavigation({ content, navHighlightKey: null });

export const setSearchQuery = (searchQuery: string): void => changeNavigation({ searchQuery });

export const startScopedSearch = (chatId: string): void =>
  changeNavigation({ content: "search", searchScopeChatId: chatId, navHighlightKey: null });

const noSearch = { searchQuery: "", searchScopeChatId: null, navHighlightKey: null };

/** Back to the list that was there before the search. */
export const closeSearch = (): void =>
  changeNavigation({
    ...noSearch,
    content: navigationState.get().forumId === null ? "chats" : "forumTopics",
  });

export const showChatList = (): void =>
  changeNavigation({ ...noSearch, content: "chats", forumId: null });

export const openForumTopics = (forumId: string): void =>
  changeNavigation({ content: "forumTopics", forumId, navHighlightKey: null });

export const selectFolder = (folderId: string | null): void =>
  changeNavigation({ activeFolderId: folderId, navHighlightKey: null });

export const setNavHighlight = (chatId: string | null): void =>
  changeNavigation({ navHighlightKey: chatId });

export const closeHub = (): void => changeNavigation({ isHubOpen: false });

export const setSettingsOpen = (isOpen: boolean, category?: string): void =>
  changeNavigation({ isSettingsOpen: isOpen, settingsCategory: category });

/** Another page of the settings while they are open. */
export function setSettingsCategory(category: string): void {
  const { isSettingsOpen, settingsCategory } = navigationState.get();
  if (isSettingsOpen && settingsCategory !== category) {
    changeNavigation({ settingsCategory: category });
  }
}

export const openPeerSettings = (chatId: string): void =>
  changeNavigation({ peerSettingsChatId: chatId });

export const closePeerSettings = (): void => changeNavigation({ peerSettingsChatId: null });

export const setCreatePeerOpen = (isOpen: boolean, kind: CreateKind = "private"): void =>
  changeNavigation({ isCreatePeerOpen: isOpen, createPeerKind: kind });
