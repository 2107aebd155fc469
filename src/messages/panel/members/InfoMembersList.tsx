/*
 * Shows the members of a chat with a search field, a button to add people and loading by pages.
 * Members and paging state are both read from the client under `listId`; the loading calls return
 * nothing that is used here, and their results arrive through those reads. The first page is
 * requested on opening, further ones by the button, and a search asks for all members.
 */
import type { ChatParticipant } from "@proto/ulmera/v1/domain/chat_pb";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { UserPlus, Users } from "lucide-react";
import { useEffect } from "react";
import { ulmera } from "@/client/current-client";
import {
  ensureParticipantsLoaded,
  loadMoreParticipants,
  memberPages,
  reloadParticipants,
} from "@/derived/chats/participants";
import { communityIdOf } from "@/derived/chats/permissions";
import { useAllMembers } from "@/derived/chats/use-all-members";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived, useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import type { InfoTabProps } from "@/shell/info-tabs";
import { useShownChat } from "@/shell/navigation/peeks";
import { addMembers } from "@/shell/requests/chats";
import { useTaken } from "@/shell/requests/request";
import { pageLog } from "@/telemetry/page-log";
import { EmptyState } from "@/ui/controls/EmptyState";
import { IconButton } from "@/ui/controls/IconButton";
import { SectionSearch } from "@/widgets/SectionSearch";
import { VirtualRows } from "@/widgets/VirtualRows";
import { ShowMoreButton } from "../ShowMoreButton";
import { useSearch } from "../use-search";
import { InfoMemberRow } from "./InfoMemberRow";
import { findMembers } from "./member-search";

const overscan = 10;
const noMembers: readonly ChatParticipant[] = [];

const logFailure = (error: unknown) =>
  pageLog("web", "error", "[RightInfo] listParticipants failed", { error: String(error) });

/** Who is in the chat. In a topic it is who is in its forum. */
export function InfoMembersList({ chatId, scroller }: InfoTabProps) {
  const translate = useTranslate();
  const client = ulmera();
  const { participants, users } = client.stores;
  const chat = useShownChat(chatId);
  // Loading, paging and lookup must all use this id. `chatId` is still what the rows and the
  // adding of people work with.
  const listId = communityIdOf(chat) ?? chatId;
  const pages = useRow(memberPages(client), listId);
  const { query, field } = useSearch();
  const members = useDerived(
    () => findMembers(participants.get(listId) ?? noMembers, users, query),
    [participants, users, listId, query],
    isSameList,
  );

  // An entry that exists, even one that is loading or has failed, keeps the effect from asking
  // again. If the entry goes away, the effect makes a new request.
  const isKnown = pages !== undefined;
  useEffect(() => {
    if (!isKnown) void ensureParticipantsLoaded(client, listId);
  }, [client, listId, isKnown]);
  // Before there is an entry the list counts as loading, so the empty state doesn't flash up ahead
  // of the first request.
  const { cursor = null, loading = true, hasFailed = false } = pages ?? {};
  const loadMore = () => void loadMoreParticipants(client, listId).catch(logFailure);
  // The filter sees only members that are loaded, so a search over the first page alone would miss
  // people.
  useAllMembers(listId, query !== "", logFailure);

  const add = useTaken(addMembers);
  // The button needs one of these kinds and also somebody who takes the `addMembers` request;
  // without either it isn't drawn.
  const canInvite =
    chat?.kind === ChatKind.GROUP ||
    chat?.kind === ChatKind.CHANNEL ||
    chat?.kind === ChatKind.FORUM;
  const invite = () => {
    // Read at the moment of the click. While pages are left to load, these are only the members
    // known so far.
    const memberIds = (participants.get(listId) ?? []).flatMap(
      ({ userId }) => uuidToString(userId) ?? [],
    );
    add?.({
      chatId,
      memberIds: new Set(memberIds),
      // People are added to `chatId`, but the list shown here is the one under `listId`, so that
      // is the one to reload.
      afterAdding: () => void reloadParticipants(client, listId).catch(logFailure),
    });
  };
  return (
    <div className="px-4">
      <div className="mb-1 flex items-center gap-1">
        <SectionSearch {...field} placeholder={translate("ulmera.right.info.searchIn.members")} />
        {add && canInvite && (
          <IconButton
            icon={<UserPlus />}
            title={translate("ulmera.right.info.addMembers")}
            onClick={invite}
          />
        )}
      </div>
      <VirtualRows
        scroller={scroller}
        count={members.length}
        keyOf={(index) => uuidToString(members[index]?.userId) ?? index}
        overscan={overscan}
      >
        {(index) => {
          // An index beyond the end of the list gives undefined, and then nothing is drawn.
          const member = members[index];
          return member && <InfoMemberRow member={member} chatId={chatId} />;
        }}
      </VirtualRows>
      {members.length === 0 && !loading && !hasFailed && (
        <EmptyState icon={<Users />} title={translate("ulmera.right.info.empty.members")} />
      )}
      {(cursor || loading) && <ShowMoreButton loading={loading} onClick={loadMore} />}
    </div>
  );
}
