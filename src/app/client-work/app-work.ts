import type { ClientWork } from "@/client/tasks/client-work";
import { watchActivityApplications } from "@/derived/people/applications";
import { startDmRelationResolver } from "@/derived/people/dm-relation-resolver";
import { onLanguageReady, resolvedLanguage } from "@/i18n/i18n";
import { distributionMode } from "@/identity/public-config";
import { startGamesWatcher } from "@/shell/desktop/games";
import { loadAhead } from "@/shell/load-ahead";
import { keepSelectedChatShown } from "@/shell/navigation/select-chat";
import { setDialogsAside } from "@/shell/set-aside";
import { recoverStaleChunk } from "@/shell/stale-code";
import { loadEmojiData } from "@/ui/emoji/load-emoji-data";
import { roomWork } from "../rooms";
import { watchKnownUsers } from "./known-users";
import { watchPresenceInterest } from "./presence-interest";
import { announceReadiness } from "./readiness";

/** Companies don't show what people play. */
const watchGames: ClientWork = () =>
  distributionMode.subscribe((mode) => {
    if (mode !== "b2b") startGamesWatcher();
  });

/** The emoji of the interface language are there without a connection, too. */
const prepareEmoji: ClientWork = (client) => {
  let stopLoading = () => {};
  const load = () => loadEmojiData(resolvedLanguage());
  const stopListening = onLanguageReady(() => {
    stopLoading();
    stopLoading = loadAhead({ load })(client);
  });
  return () => {
    stopListening();
    stopLoading();
  };
};

/** What the app runs while somebody is signed in, in the order in which it starts. */
export const appWork: readonly ClientWork[] = [
  announceReadiness,
  startDmRelationResolver,
  watchPresenceInterest,
  watchActivityApplications,
  keepSelectedChatShown,
  setDialogsAside,
  watchKnownUsers,
  // A newer build works in another tab: this page follows.
  (client) => client.onSuperseded(() => void recoverStaleChunk()),
  watchGames,
  ...roomWork,
  prepareEmoji,
];
