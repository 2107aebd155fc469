/*
 * Draws the top row of a call: room settings, title and sharing. Each button appears only if the
 * capabilities allow it and the ids it needs are known, while the title is there regardless.
 */
import { SlidersHorizontal } from "lucide-react";
import type { CallCapabilities } from "@/derived/calls/capabilities";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import {
  ResponsivePopover,
  ResponsivePopoverContent,
  ResponsivePopoverTrigger,
} from "@/ui/menus/ResponsivePopover";
import { CallRoomSettings, ShareCallPopover } from "../chat-settings/entry";

type Props = {
  title: string | undefined;
  caps: CallCapabilities;
  callId: string | null;
  chatId: string | null;
  /** It lies on a picture. */
  isOnPicture: boolean;
};

/**
 * This reaches only direct children of the header, so a button wrapped in another element would
 * lose its backing.
 */
const onPicture = "[&>:is(button,h2)]:bg-overlay/55 [&>:is(button,h2)]:text-overlay-foreground";

/** What the call is called, how it is set up, and the way to let others in. */
export function CallHeader({ title, caps, callId, chatId, isOnPicture }: Props) {
  // The outer columns keep their width even when empty, and the title is pinned to the second. So
  // it stays centred when a button is missing.
  return (
    <header
      className={cn(
        "grid h-20 grid-cols-[2.5rem_minmax(0,1fr)_2.5rem] items-center gap-4 px-5",
        isOnPicture && onPicture,
      )}
    >
      {caps.canRoomSettings && callId && <RoomSettings callId={callId} />}
      <h2 className="col-start-2 max-w-full justify-self-center truncate rounded-lg px-3.5 py-1.25 font-bold font-title text-base tracking-tight">
        {title}
      </h2>
      {caps.canShareCall && chatId && callId && (
        <ShareCallPopover chatId={chatId} callId={callId} />
      )}
    </header>
  );
}

function RoomSettings({ callId }: { callId: string }) {
  const translate = useTranslate();
  // Names both the button and the panel that it opens.
  const title = translate("ulmera.calls.roomSettings.title");
  // The panel is 24rem wide at most: with a rem of 16 pixels that is 384, but 343 in a window of
  // 375.
  return (
    <ResponsivePopover>
      <ResponsivePopoverTrigger asChild>
        <IconButton icon={<SlidersHorizontal />} title={title} />
      </ResponsivePopoverTrigger>
      <ResponsivePopoverContent
        label={title}
        align="start"
        className="w-96 max-w-[calc(100vw-2rem)] p-1"
      >
        <CallRoomSettings callId={callId} compact />
      </ResponsivePopoverContent>
    </ResponsivePopover>
  );
}
