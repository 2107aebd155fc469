/*
 * Chooses the one thing that stands below the messages. The cases are tried in order: a peeked
 * chat offers joining, an invitation its banner, then come the composer, a notice that the topic
 * is closed, and the mute button of a channel. If none fits, nothing is drawn.
 */
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { memo, type ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { type ComposerProps, composerSlot } from "@/shell/slots/composer";
import { Slot } from "@/shell/slots/slot";
import { ChannelMuteButton } from "./ChannelMuteButton";
import { InvitationBanner, useInvitationTo } from "./InvitationBanner";
import { timelineRefusals } from "./opening";
import { PeekJoinBar } from "./PeekJoinBar";

type Props = ComposerProps & { chat: Chat; isPeek: boolean };

/** Where the user writes, or what they can do instead. */
export const BottomArea = memo(function BottomArea({ chat, isPeek, ...composer }: Props) {
  const translate = useTranslate();
  const { target, caps } = composer;
  const invite = useInvitationTo(target.chatId);
  const isRefused = useRow(timelineRefusals, target.timelineId) !== undefined;
  // This ends the choice for a peek: if its timeline was refused, false is returned and React
  // draws nothing, whatever the later cases would say.
  if (isPeek) return !isRefused && island(<PeekJoinBar chat={chat} />);
  if (invite) return island(<InvitationBanner invite={invite} />);
  // Until the caps are known this is passed over, so no composer shows.
  if (caps?.canSend) {
    return (
      // The messages above stay where they are when it has loaded.
      <div className="island-place min-h-14">
        <Slot of={composerSlot} {...composer} />
      </div>
    );
  }
  if (chat.isClosed) {
    return island(
      <p className="py-2 text-center text-muted-foreground text-sm">
        {translate("ulmera.errors.topicClosed")}
      </p>,
    );
  }
  return chat.kind === ChatKind.CHANNEL && island(<ChannelMuteButton chatId={target.chatId} />);
});

const island = (content: ReactNode) => <div className="floating-island p-2">{content}</div>;
