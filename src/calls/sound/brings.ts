/*
 * Registers the soundboard with the app: a page in the app settings, a page in the chat settings
 * and the popover that fills the call's soundboard slot. The components are imported lazily, and
 * the popover is also handed to loadAhead.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { Music } from "lucide-react";
import { appModeFeatures } from "@/shell/app-mode";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import { soundboardSlot } from "@/shell/slots/calls";

/**
 * A function, so the mode is read each time someone asks and not once on import.
 */
const hasSoundboard = () => appModeFeatures.get().hasSoundboard;

const SoundboardPopover = lazyPart(
  async () => (await import("./SoundboardPopover")).SoundboardPopover,
);

export const brings: Brings = {
  settingsPages: [
    {
      id: "soundboard",
      group: "app",
      label: "soundboard",
      icon: Music,
      isListed: hasSoundboard,
      Page: lazyPart(async () => (await import("./SoundboardSection")).SoundboardSection),
    },
  ],
  chatSettingsPages: [
    {
      id: "soundboard",
      label: "ulmera.settings.chat.nav.soundboard",
      icon: Music,
      // Topics don't get the page, whatever the mode; other chats get it if the mode has a
      // soundboard.
      isListed: ({ kind }) => kind !== ChatKind.TOPIC && hasSoundboard(),
      Page: lazyPart(async () => (await import("./PeerSoundboardPage")).PeerSoundboardPage),
    },
  ],
  work: [loadAhead(SoundboardPopover)],
  offers: [() => soundboardSlot.fill(SoundboardPopover)],
};
