import { lazyPart } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import { PlayedTrack } from "@/widgets/audio-player/NowPlayingStrip";

/** A chat and all that draws messages: too much for the start of the app. */
export const ChatColumn = lazyPart(async () => (await import("./ChatColumn")).ChatColumn);
export const PersonPeekView = lazyPart(
  async () => (await import("./PersonPeekView")).PersonPeekView,
);
export const ForumPeekView = lazyPart(async () => (await import("./ForumPeekView")).ForumPeekView);

export const prepareColumn = loadAhead(ChatColumn, PlayedTrack);
