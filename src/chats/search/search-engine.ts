import { ContentKind, type Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import type { SearchChatsResponse_Hit } from "@proto/ulmera/v1/rpc/chat_pb";
import type { SearchMessagesResponse } from "@proto/ulmera/v1/rpc/timeline_pb";
import type { UlmeraClient } from "@/client/current-client";
import type { ClientWork } from "@/client/tasks/client-work";
import { setDmRelation } from "@/derived/people/dm-relations";
import { ValueStore } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { type NavigationState, navigationState } from "@/shell/navigation/navigation-state";
import { shownChat } from "@/shell/navigation/peeks";
import type { PreviewOverride } from "@/text/previews";

export type SearchResults = {
  readonly messages: readonly Message[];
  /** What polls and lists among the messages ask or are called. */
  readonly titles: ReadonlyMap<Message, PreviewOverride>;
  /** People and chats anywhere on the service. */
  readonly users: readonly User[];
  readonly chats: readonly SearchChatsResponse_Hit[];
  /** A search for messages is waiting or running. */
  readonly isLoading: boolean;
  /** The same for people and chats. */
  readonly isGlobalLoading: boolean;
};

const nothing: SearchResults = {
  messages: [],
  titles: new Map(),
  users: [],
  chats: [],
  isLoading: false,
  isGlobalLoading: false,
};

/** What the search of the left column has found so far. */
export const searchResults = new ValueStore(nothing);

export const leastForMessages = 2;
const leastForEntities = 1;
const typingPauseMs = 250;

type SearchRequest = {
  readonly query: string;
  readonly timelineId: string | null;
  readonly messages: boolean;
  readonly entities: boolean;
};

function requestOf({ content, searchQuery, searchScopeChatId }: NavigationState): SearchRequest {
  const query = content === "search" ? searchQuery.trim() : "";
  return {
    query,
    timelineId: uuidToString(shownChat(searchScopeChatId)?.timelineId),
    messages: query.length >= leastForMessages,
    entities: searchScopeChatId === null && query.length >= leastForEntities,
  };
}

const isSame = (a: SearchRequest | null, b: SearchRequest) =>
  a?.query === b.query &&
  a.timelineId === b.timelineId &&
  a.messages === b.messages &&
  a.entities === b.entities;

/** Messages of several chats may have one number: what belongs to them comes in their order. */
function titlesOf(found: SearchMessagesResponse): SearchResults["titles"] {
  const [polls, todos] = [[...found.polls], [...found.todos]];
  const titles = new Map<Message, PreviewOverride>();
  for (const message of found.messages) {
    const isNext = (part: { msgId: bigint } | undefined) => part?.msgId === message.msgId;
    if (message.contentKind === ContentKind.POLL && isNext(polls[0])) {
      titles.set(message, { pollQuestion: polls.shift()?.question?.text });
    } else if (message.contentKind === ContentKind.TODO && isNext(todos[0])) {
      titles.set(message, { todoTitle: todos.shift()?.title?.text });
    }
  }
  return titles;
}

/** One search. What is answered after it has ended is nobody's business any more. */
class Search {
  readonly #client: UlmeraClient;
  readonly #request: SearchRequest;
  #hasEnded = false;

  constructor(client: UlmeraClient, request: SearchRequest) {
    this.#client = client;
    this.#request = request;
  }

  run(): void {
    if (this.#request.messages) void this.#findMessages();
    if (!this.#request.entities) return;
    void this.#findChats();
    void this.#findUsers();
  }

  end(): void {
    this.#hasEnded = true;
  }

  async #findMessages(): Promise<void> {
    const { query, timelineId } = this.#request;
    const answer = await this.#client.timeline.search(query, timelineId).catch(() => null);
    const found = answer && { messages: answer.messages, titles: titlesOf(answer) };
    this.#publish({ ...found, isLoading: false });
  }

  async #findChats(): Promise<void> {
    const answer = await this.#client.chats.search(this.#request.query).catch(() => null);
    if (answer) this.#publish({ chats: answer.hits });
  }

  async #findUsers(): Promise<void> {
    const answer = await this.#client.users.search(this.#request.query).catch(() => null);
    if (this.#hasEnded) return;
    for (const { user, relation } of answer?.hits ?? []) {
      setDmRelation(uuidToString(user?.id), relation);
    }
    const found = answer && { users: answer.hits.flatMap(({ user }) => user ?? []) };
    this.#publish({ ...found, isGlobalLoading: false });
  }

  /** Whatever failed keeps what was found before. */
  #publish(changes: Partial<SearchResults>): void {
    if (!this.#hasEnded) searchResults.set({ ...searchResults.get(), ...changes });
  }
}

/** Searches for what the navigation says, once the user pauses; only the last request counts. */
export const startSearchEngine: ClientWork = (client) => {
  let last: SearchRequest | null = null;
  let search: Search | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const follow = (state: NavigationState) => {
    const request = requestOf(state);
    if (isSame(last, request)) return;
    last = request;
    search?.end();
    clearTimeout(timer);
    const { messages, titles, users, chats } = searchResults.get();
    searchResults.set({
      titles,
      messages: request.messages ? messages : nothing.messages,
      users: request.entities ? users : nothing.users,
      chats: request.entities ? chats : nothing.chats,
      isLoading: request.messages,
      isGlobalLoading: request.entities,
    });
    if (!request.messages && !request.entities) return;
    const next = new Search(client, request);
    search = next;
    timer = setTimeout(() => next.run(), typingPauseMs);
  };

  const stop = navigationState.subscribe(follow);
  return () => {
    stop();
    clearTimeout(timer);
    search?.end();
    searchResults.set(nothing);
  };
};

/** People who were found show whether they are there. */
export const watchFoundPeople: ClientWork = ({ presence }) => {
  let shown = nothing.users;
  const show = (users: readonly User[]) => {
    if (users === shown || users.length + shown.length === 0) return;
    shown = users;
    presence.setInterest(
      "search",
      users.flatMap(({ id }) => uuidToString(id) ?? []),
    );
  };
  const stop = searchResults.subscribe(({ users }) => show(users));
  return () => {
    stop();
    show([]);
  };
};
