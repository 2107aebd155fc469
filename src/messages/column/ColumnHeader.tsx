/*
 * Gathers what the head of a chat shows from the stores and the navigation state, and turns it
 * into the plain props of ChatHeader. The features of the column and the width of the window
 * decide which controls are passed and which are left undefined. For a direct chat the other
 * person's row gives badge and emoji; otherwise the chat speaks for itself. Strips for an event, a
 * call and audio are put together here, and the running call has a component of its own, which
 * follows the call's state.
 */
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { ReactNode } from "react";
import { ulmera } from "@/client/current-client";
import { useChatCall } from "@/derived/calls/chat-call";
import { liveEventByChatStore } from "@/derived/events/live-events";
import type { ComposerTarget } from "@/derived/messages/composer-target";
import { openProfilePeek } from "@/derived/people/profile-peek";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { leftContentAtom, searchScopeAtom } from "@/shell/navigation/navigation-state";
import { closeRightPanel, openInfoPanel, rightPanel } from "@/shell/navigation/right-panel";
import { selectChat } from "@/shell/navigation/select-chat";
import { searchChat } from "@/shell/requests/chats";
import { useTaken } from "@/shell/requests/request";
import type { ChatColumnFeatures } from "@/shell/slots/chat-column";
import { chatCallButtonSlot, chatEventBannerSlot } from "@/shell/slots/chat-header";
import { rightPanelSlot } from "@/shell/slots/right-panel";
import { Slot } from "@/shell/slots/slot";
import { chatTitle, dmPeerId } from "@/text/chat-names";
import { activeCustomStatus } from "@/text/presence";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { NowPlayingStrip } from "@/widgets/audio-player/NowPlayingStrip";
import { ChatCallStrip } from "@/widgets/calls/ChatCallStrip";
import { SlidingStrip } from "@/widgets/header-strip/SlidingStrip";
import { ChatHeader } from "./ChatHeader";
import { useSubtitle } from "./subtitle";
import { useHeaderMenu } from "./use-header-menu";
import { usePinnedBar } from "./use-pinned-bar";

/**
 * The last three come from the column that holds the header: jumps and selection are its state,
 * and the header only sets them off.
 */
type Props = {
  chat: Chat;
  target: ComposerTarget;
  features: ChatColumnFeatures;
  isPeek: boolean;
  jumpTo: (msgId: bigint) => Promise<void>;
  selectMessages: () => void;
  /**
   * False or a ready element. It is passed on untouched, since the header knows nothing of what is
   * selected.
   */
  selectionBar: ReactNode;
};

/** The head of the open chat, with everything that it shows of the chat. */
export function ColumnHeader({ chat, target, features, isPeek, selectionBar, ...column }: Props) {
  const { chatId, timelineId } = target;
  const { stores } = ulmera();
  const selfId = useValue(stores.selfId);
  // Null where the chat has no single other person. The badge, the row's click and canOpenRow all
  // turn on this.
  const peerId = dmPeerId(chat, selfId);
  const peer = useRow(stores.users, peerId);
  const title = useDerived(() => chatTitle(chat, stores.users, selfId), [chat, selfId]);
  // The status is measured against the shared minute clock, read within the derivation, so the
  // emoji depends on the time as well as on the peer.
  const titleEmoji = useDerived(() => activeCustomStatus(peer, minuteClock.get())?.emoji, [peer]);
  const isCompact = useWindowSizeClass() === "compact";
  // The info panel is a slot that something else fills. While it is empty, opening it would show
  // nothing, so the controls for it are held back.
  const hasPanel = useValue(rightPanelSlot.filling) !== null;
  const panel = useValue(rightPanel);
  // The panel can stand open for another chat. With the panel on chat A and chat B in this column
  // this is false, so the toggle below opens B's info instead of closing the panel.
  const infoOpen = panel?.kind === "info" && panel.chatId === chatId;
  const toggleInfo = () => (infoOpen ? closeRightPanel() : openInfoPanel(chatId));
  // May be missing; then there is no search button, whatever the feature says.
  const search = useTaken(searchChat);
  // Search counts as active here only if the left side shows it and its scope is this chat. A
  // search over another chat leaves the button unlit.
  const isSearching = useValue(leftContentAtom) === "search";
  const isScope = useValue(searchScopeAtom) === chatId;
  // Where there is a peer, the chat's own flag isn't asked, even if the peer isn't verified. An
  // unverified one gives false, which is turned into null for ChatHeader.
  const verified = peer ? peer.verified && "user" : chat.verified && "chat";

  // Menu and pinned bar are worked out even where their feature is off, and dropped further down.
  // Hooks must run in the same order on each render, so a feature check can't go around these
  // calls.
  const menuItems = useHeaderMenu(chat, target, column.selectMessages, isPeek);
  const pinned = usePinnedBar(target, column.jumpTo);

  // A direct chat opens the person's profile and leaves the panel alone; in other chats the row
  // does what the info button does.
  const onRowClick = () => {
    if (peerId !== null) openProfilePeek(peerId);
    else toggleInfo();
  };
  // Saved messages have nobody to show. A direct chat needs no panel for its profile, but a group
  // does: with peerId null and no filling, the row isn't clickable. Window size plays no part, so
  // in a compact window the row still leads to the info although its button is left out.
  const canOpenRow = chat.kind !== ChatKind.SAVED && (peerId !== null || hasPanel);
  return (
    <ChatHeader
      {...{ chat, title, titleEmoji, infoOpen, selectionBar }}
      subtitle={useSubtitle(chat, timelineId)}
      verified={verified || null}
      onBack={isCompact ? () => selectChat(null) : undefined}
      onRowClick={canOpenRow ? onRowClick : undefined}
      onToggleInfo={hasPanel && !isCompact ? toggleInfo : undefined}
      onSearch={search && features.search ? () => search({ chatId }) : undefined}
      searchActive={isSearching && isScope}
      menuItems={features.entityMenu ? menuItems : []}
      pinned={features.pinnedBar ? pinned : null}
      callButton={features.callControls && !isPeek && <Slot of={chatCallButtonSlot} chat={chat} />}
      strips={
        <>
          <Slot of={chatEventBannerSlot} chat={chat} />
          {features.callControls && <RunningCall chat={chat} chatId={chatId} />}
          {features.audioPlayer && <NowPlayingStrip />}
        </>
      }
    />
  );
}

/**
 * The strip is mounted with or without a call, and only its content changes. Being a component of
 * its own, it keeps updates of the roster from drawing the whole header again.
 */
function RunningCall({ chat, chatId }: { chat: Chat; chatId: string }) {
  const call = useChatCall(chat);
  // The chat's live event lends the strip its title only if both carry the same call id. An event
  // that belongs to another call gives null.
  const event = useDerived(() => liveEventByChatStore.get().get(chatId), [chatId]);
  return (
    <SlidingStrip>
      {call && (
        <ChatCallStrip
          chatId={chatId}
          roster={call.roster}
          isJoined={call.isJoined}
          // An event without a call has a strip of its own.
          title={event?.callId === call.callId ? event.title : null}
        />
      )}
    </SlidingStrip>
  );
}
