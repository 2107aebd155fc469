/*
 * Chooses what the main column shows from the navigation state and the peeks. A peeked person
 * comes first, then the selected chat, then the hub, and last the empty state. A selected chat
 * that the store has gets its messages and a line to write in; one known only from a peek gets a
 * preview without them. The views take onBack from above, and its presence alone decides whether a
 * back button is drawn.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { ArrowLeft, MessageCircle } from "lucide-react";
import type { ReactNode } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { navigationState } from "@/shell/navigation/navigation-state";
import { chatPeek, peekedChatFor, userPeek } from "@/shell/navigation/peeks";
import { chatSubtitle, chatTitle } from "@/text/chat-names";
import { displayName } from "@/text/names";
import { BrandMark } from "@/ui/BrandMark";
import { cn } from "@/ui/cn";
import { EmptyState } from "@/ui/controls/EmptyState";
import { IconButton } from "@/ui/controls/IconButton";
import { IslandHeader } from "@/ui/controls/IslandHeader";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { BareMessages } from "./BareMessages";

type Props = {
  /** Back to the list; absent where the list stands beside this column. */
  onBack?: () => void;
};

/** What the user has opened, plainly, until the real screens are there. */
export function BareMainColumn({ onBack }: Props) {
  const { selectedChatId, isHubOpen } = useValue(navigationState);
  const peek = useValue(userPeek);
  // The first match wins. A peeked person covers the selected chat without touching the selection,
  // so the chat shows again as soon as the peek is null.
  const content = () => {
    if (peek) {
      const { user } = peek;
      // An empty handle stays empty instead of turning into a lone "@".
      const details = { title: displayName(user), subtitle: user.handle && `@${user.handle}` };
      return (
        <Preview
          {...{ ...details, onBack }}
          about={user.bio}
          picture={<UserAvatar user={user} size="2xl" />}
        />
      );
    }
    if (selectedChatId) {
      // The key makes React build a new OpenChat for another chat, so nothing held inside carries
      // over from the one before.
      return <OpenChat key={selectedChatId} chatId={selectedChatId} onBack={onBack} />;
    }
    return isHubOpen ? <Home onBack={onBack} /> : <NothingOpen />;
  };
  return (
    <section className="relative flex min-w-0 flex-1 flex-col overflow-hidden bg-chat-background pt-(--safe-top) sm:rounded-stage sm:inset-ring-1 sm:inset-ring-border/55 sm:pt-0">
      {content()}
    </section>
  );
}

type HeaderProps = Props & { title: string; subtitle?: string; picture?: ReactNode };

function Header({ title, subtitle, picture, onBack }: HeaderProps) {
  const translate = useTranslate();
  // The extra padding on the left is for a title that stands first in the row; a back button or a
  // picture brings its own distance from the edge.
  return (
    <IslandHeader floating rowClassName={cn("gap-3", !onBack && !picture && "pl-4")}>
      {onBack && (
        <IconButton
          icon={<ArrowLeft />}
          title={translate("ulmera.common.actions.back")}
          onClick={onBack}
        />
      )}
      {picture}
      <div className="min-w-0 flex-1">
        <h2 className="truncate font-bold font-title text-base">{title}</h2>
        {subtitle && <p className="truncate text-muted-foreground text-xs">{subtitle}</p>}
      </div>
    </IslandHeader>
  );
}

function OpenChat({ chatId, onBack }: Props & { chatId: string }) {
  const { stores } = ulmera();
  const { users, selfId } = stores;
  // The value isn't used. The subscription makes this component render again when the peek
  // changes, so that peekedChatFor below is asked anew.
  useValue(chatPeek);
  const own = useRow(stores.chats, chatId);
  // The stored chat wins over the peeked one. Once a chat that was only found reaches the store,
  // own is set and the preview gives way to the messages.
  const chat = own ?? peekedChatFor(chatId);
  const title = useDerived(() => chatTitle(chat, users, selfId.get()), [chat]);
  const subtitle = useDerived(() => chatSubtitle(chat, users, selfId.get()), [chat]);
  // Title and subtitle are derived before this check because hooks may not stand behind an early
  // return; both functions are therefore called with a missing chat too. onBack is passed on, so a
  // column that covers the list keeps its way back.
  if (!chat) return <NothingOpen onBack={onBack} />;
  const picture = (size: "md" | "2xl") => <ChatAvatar chat={chat} title={title} size={size} />;
  if (!own) {
    return <Preview {...{ title, subtitle, onBack }} about={chat.about} picture={picture("2xl")} />;
  }
  // From here own is present, since the branch above has returned without it.
  return (
    <>
      <Header {...{ title, subtitle, onBack }} picture={picture("md")} />
      <BareMessages chat={own as Chat} />
    </>
  );
}

/** A person or a chat that the user has found and has no chat with. */
function Preview({ title, subtitle, about, picture, onBack }: HeaderProps & { about?: string }) {
  // The header gets only the title and the way back; picture and subtitle stand large in the
  // middle instead of being shown twice.
  return (
    <>
      <Header title={title} onBack={onBack} />
      <div className="m-auto grid max-w-sm justify-items-center gap-1 p-6 text-center">
        {picture}
        <h3 className="mt-3 font-bold font-title text-xl">{title}</h3>
        <p className="text-muted-foreground">{subtitle}</p>
        <p className="mt-2 text-balance">{about}</p>
      </div>
    </>
  );
}

function Home({ onBack }: Props) {
  const translate = useTranslate();
  // The header is there just for the back button. Where the list stands beside this column, the
  // brand mark and the hint are enough.
  return (
    <>
      {onBack && <Header title={translate("ulmera.left.sidebar.homeTitle")} onBack={onBack} />}
      <div className="m-auto grid justify-items-center gap-4 p-6 text-center">
        <BrandMark size={72} />
        <p className="text-muted-foreground">{translate("ulmera.middle.column.selectChat")}</p>
      </div>
    </>
  );
}

/**
 * The column itself shows this without onBack when nothing is selected, while OpenChat passes it
 * on for a chat that can't be found. The header appears in the second case only, and only if there
 * is a way back.
 */
function NothingOpen({ onBack }: Props) {
  const translate = useTranslate();
  return (
    <>
      {onBack && <Header title={translate("common.appName")} onBack={onBack} />}
      <EmptyState
        className="m-auto"
        icon={<MessageCircle />}
        title={translate("ulmera.middle.column.selectChat")}
      />
    </>
  );
}
