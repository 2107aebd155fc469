/*
 * Holds the buttons of the call bar that work without the media room: soundboard, reactions,
 * raised hand, chat and layout. Soundboard and reactions share PopoverButton, which owns the open
 * state and hands its content a way to close the panel. Hand and layout read shared stores and
 * change them through imported functions or the store's own setter. The chat button keeps no open
 * state; its caller passes that in and toggles it.
 */
import { Hand, LayoutGrid, MessageSquareText, SmilePlus } from "lucide-react";
import { type ReactNode, useState } from "react";
import { accentStreamsStore, hideSelfStore } from "@/derived/calls/preferences";
import { myHandRaisedStore, toggleRaiseHand } from "@/derived/calls/raised-hands";
import { sendReaction } from "@/derived/calls/reactions";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import type { PersistedValue } from "@/lib/store/persisted-value";
import { soundboardSlot } from "@/shell/slots/calls";
import { Slot, type SlotProps } from "@/shell/slots/slot";
import { CountBadge } from "@/ui/controls/Badge";
import { EmojiPicker } from "@/ui/emoji/EmojiPicker";
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuLabel,
  DropdownMenuTrigger,
} from "@/ui/menus/DropdownMenu";
import {
  ResponsivePopover,
  ResponsivePopoverContent,
  ResponsivePopoverTrigger,
} from "@/ui/menus/ResponsivePopover";
import { BarButton } from "../BarButton";
import { SoundboardIcon } from "../sound/entry";
import { useCallUnread } from "./use-call-unread";

type PopoverButtonProps = {
  icon: ReactNode;
  title: string;
  className?: string;
  /** Gets what closes it. */
  children: (close: () => void) => ReactNode;
};

/** Opens a panel above the bar. */
function PopoverButton({ icon, title, className = "w-80", children }: PopoverButtonProps) {
  // The open state is controlled here so that content can end it through close, besides the
  // popover's own ways of opening and closing.
  const [isOpen, setOpen] = useState(false);
  return (
    <ResponsivePopover open={isOpen} onOpenChange={setOpen}>
      <ResponsivePopoverTrigger asChild>
        <BarButton icon={icon} title={title} />
      </ResponsivePopoverTrigger>
      <ResponsivePopoverContent label={title} side="top" sideOffset={8} className={className}>
        {children(() => setOpen(false))}
      </ResponsivePopoverContent>
    </ResponsivePopover>
  );
}

/**
 * The call's ids go on to whatever fills the slot. The content ignores close, so using the
 * soundboard does not by itself shut the panel.
 */
export function SoundboardButton(call: SlotProps<typeof soundboardSlot>) {
  const t = useTranslate();
  // With no filling the button would open an empty panel, so it is left out. Both hooks run before
  // the return, which keeps their order the same in each render.
  if (!useValue(soundboardSlot.filling)) return null;
  return (
    <PopoverButton icon={<SoundboardIcon />} title={t("ulmera.calls.soundEffects.title")}>
      {() => <Slot of={soundboardSlot} {...call} />}
    </PopoverButton>
  );
}

export function ReactionButton() {
  const t = useTranslate();
  return (
    <PopoverButton icon={<SmilePlus />} title={t("ulmera.calls.reactions.send")} className="w-auto">
      {(close) => (
        <EmojiPicker
          compact
          className="in-data-sheet:mx-auto"
          onSelect={(emoji) => {
            // One pick sends one reaction and closes the panel; for another the panel has to be
            // opened again.
            sendReaction(emoji);
            close();
          }}
        />
      )}
    </PopoverButton>
  );
}

export function HandButton() {
  const t = useTranslate();
  // Look and pressed state follow the store and not the click, so the button also changes when the
  // hand is raised or lowered elsewhere.
  const isUp = useValue(myHandRaisedStore);
  return (
    <BarButton
      icon={<Hand />}
      title={t("ulmera.calls.raiseHand.toggle")}
      aria-pressed={isUp}
      tone={isUp ? "raised" : "plain"}
      onClick={toggleRaiseHand}
    />
  );
}

type ChatButtonProps = { callId: string | null; isOpen: boolean; onToggle: () => void };

/**
 * Shows whether the chat is open and, while it is closed, how much is unread.
 */
export function ChatButton({ callId, isOpen, onToggle }: ChatButtonProps) {
  const t = useTranslate();
  // The hook runs even while the chat is open, since hooks can't be called conditionally; only the
  // badge is left out then.
  const unread = useCallUnread(callId);
  // Puts the left edge of the badge one pixel right of the middle of its positioned ancestor, so a
  // longer count grows away from the icon's centre.
  const badge = "absolute top-2 left-[calc(50%+1px)]";
  return (
    <BarButton
      icon={
        <>
          <MessageSquareText />
          {!isOpen && <CountBadge count={unread} isRinged className={badge} />}
        </>
      }
      title={t("ulmera.calls.chat.title")}
      aria-pressed={isOpen}
      tone={isOpen ? "on" : "plain"}
      onClick={onToggle}
    />
  );
}

/**
 * Each row is bound to a persisted store and writes to it at once, so there is nothing to confirm
 * and no local state.
 */
export function LayoutButton() {
  const t = useTranslate();
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <BarButton icon={<LayoutGrid />} title={t("ulmera.calls.layout.title")} />
      </DropdownMenuTrigger>
      <DropdownMenuContent side="top" align="center" sideOffset={8} className="w-60">
        <DropdownMenuLabel>{t("ulmera.calls.layout.title")}</DropdownMenuLabel>
        <LayoutRow of={hideSelfStore}>{t("ulmera.calls.layout.hideSelf")}</LayoutRow>
        <LayoutRow of={accentStreamsStore}>{t("ulmera.calls.layout.accentStreams")}</LayoutRow>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/** The menu stays open: what the choice does is seen behind it. */
const LayoutRow = ({ of, children }: { of: PersistedValue<boolean>; children: ReactNode }) => (
  <DropdownMenuCheckboxItem
    checked={useValue(of)}
    onCheckedChange={(isOn) => of.set(isOn)}
    onSelect={(event) => event.preventDefault()}
  >
    {children}
  </DropdownMenuCheckboxItem>
);
