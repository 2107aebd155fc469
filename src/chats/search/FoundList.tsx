/*
 * Lays out the results of a search in order: the user's own chats, then chats and people from
 * everywhere, then messages. Own chats are matched by a local hook, while the rest comes from the
 * shared state of the search engine, with a loading flag for each of its two searches. A scoped
 * search leaves out the global part. A click on a global chat puts its hit into local state, which
 * opens the dialog at the end.
 */
import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { SearchChatsResponse_Hit } from "@proto/ulmera/v1/rpc/chat_pb";
import { Search } from "lucide-react";
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { EmptyState } from "@/ui/controls/EmptyState";
import { Spinner } from "@/ui/controls/Spinner";
import { shownLate } from "@/ui/controls/styles";
import { ChatDialog } from "./ChatDialog";
import { SearchChatHit, SearchLocalChatHit, SearchMessageHit, SearchUserHit } from "./hit-rows";
import { useLocalHits } from "./local-hits";
import { Section } from "./Section";
import { leastForMessages, searchResults } from "./search-engine";

/** Begins anew with each letter: whoever still writes needn't see it come and go. */
function Searching({ title }: { title?: string }) {
  // The caller gives this a key made from the query, so each letter mounts it afresh and its
  // delayed appearance starts over.
  const translate = useTranslate();
  return (
    <div className={cn("shrink-0", shownLate)}>
      {title && <Section title={title} />}
      <p
        role="status"
        className="flex h-10 items-center justify-center gap-2.5 text-muted-foreground"
      >
        <Spinner />
        {translate("ulmera.left.search.searching")}
      </p>
    </div>
  );
}

/**
 * The message number alone isn't enough, since results come from several timelines: number 7 in
 * two of them has to give two keys.
 */
const messageKey = ({ timelineId, msgId }: Message) => `${uuidToString(timelineId)} ${msgId}`;

type Props = { query: string; isScoped: boolean };

/** All that was found, by kind. Earlier finds stay until there are new ones. */
export function FoundList({ query, isScoped }: Props) {
  const translate = useTranslate();
  // While a new search is loading, messages may still be those of the earlier query. They stay in
  // view, but their heading with the count is held back until loading ends.
  const { messages, titles, users, chats, isLoading, isGlobalLoading } = useValue(searchResults);
  const [openedHit, setOpenedHit] = useState<SearchChatsResponse_Hit | null>(null);
  const localRows = useLocalHits(query, isScoped);
  const hasEntities = users.length + chats.length > 0;
  // Only now may the list say that nothing was found. Below the least length for messages it stays
  // silent, as an empty result would tell nothing there.
  const isOver = !isLoading && !isGlobalLoading && query.length >= leastForMessages;
  const globalResults = translate("ulmera.left.search.globalResults");
  // Decides how a lack of messages is told. With two own chats and no messages, a short line
  // stands below the chats; with nothing at all, the large empty state is shown. Global hits don't
  // count in a scoped search because they aren't drawn there.
  const hasOthers = !isScoped && (hasEntities || localRows.length > 0);
  return (
    <>
      {localRows.length > 0 && <Section title={translate("ulmera.left.search.yourChats")} />}
      {localRows.map((row) => (
        <SearchLocalChatHit key={row.chatId} row={row} />
      ))}

      {!isScoped && isGlobalLoading && !hasEntities && (
        <Searching key={`everywhere ${query}`} title={globalResults} />
      )}
      {!isScoped && hasEntities && (
        <>
          <Section title={globalResults} />
          {chats.map((hit) => (
            <SearchChatHit key={uuidToString(hit.chat?.id)} hit={hit} onOpen={setOpenedHit} />
          ))}
          {users.map((user) => (
            <SearchUserHit key={uuidToString(user.id)} user={user} />
          ))}
        </>
      )}

      {isLoading && <Searching key={query} />}
      {!isLoading && messages.length > 0 && (
        <Section
          title={translate("ulmera.left.search.messagesFound", { count: messages.length })}
        />
      )}
      {isOver && messages.length === 0 && hasOthers && (
        <p className="mt-2 py-3 text-center text-muted-foreground">
          {translate("ulmera.left.search.noMessages")}
        </p>
      )}
      {isOver && messages.length === 0 && !hasOthers && (
        <EmptyState
          icon={<Search />}
          title={translate("ulmera.left.search.noResults")}
          className="m-auto"
        />
      )}
      {messages.map((message) => (
        <SearchMessageHit key={messageKey(message)} message={message} title={titles.get(message)} />
      ))}
      <ChatDialog hit={openedHit} onClose={() => setOpenedHit(null)} />
    </>
  );
}
