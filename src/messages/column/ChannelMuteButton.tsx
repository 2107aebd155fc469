/*
 * Lets a reader mute or unmute a channel with one button. Its state is derived from the chat's
 * settings and the clock, not kept here, so the label follows the stores; the busy flag alone is
 * local.
 */
import { Bell, BellOff } from "lucide-react";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { MUTE_FOREVER } from "@/client/zones/chats-zone";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { isMuted } from "@/text/chat-names";
import { Button } from "@/ui/controls/Button";
import { muteChat } from "./mute";

/** What readers of a channel have in place of a composer. */
export function ChannelMuteButton({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  const { stores } = ulmera();
  // A mute can run out with time, so the minute clock is read along with the settings.
  const areMuted = useDerived(
    () => isMuted(stores.chatSettings.get(chatId), minuteClock.get()),
    [chatId, stores],
  );
  const [isBusy, setBusy] = useState(false);
  const change = async () => {
    // The button is disabled while the change is under way, so a second press can't send the
    // opposite one.
    setBusy(true);
    await muteChat(chatId, areMuted ? null : MUTE_FOREVER);
    setBusy(false);
  };
  return (
    <Button
      variant="ghost"
      aria-pressed={areMuted}
      disabled={isBusy}
      onClick={() => void change()}
      className="h-10 w-full text-primary-text"
    >
      {areMuted ? <Bell /> : <BellOff />}
      {translate(`ulmera.middle.channel.${areMuted ? "unmute" : "mute"}`)}
    </Button>
  );
}
