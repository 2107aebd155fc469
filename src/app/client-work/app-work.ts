import type { ClientWork } from "@/client/work/client-work";
import { keepSelectedChatShown } from "@/shell/navigation/select-chat";
import { roomWork } from "../rooms";
import { watchKnownUsers } from "./known-users";
import { watchPresenceInterest } from "./presence-interest";
import { watchSupersededBuild } from "./superseded-build";

/** What the app runs while somebody is signed in, in the order in which it starts. */
export const appWork: readonly ClientWork[] = [
  watchPresenceInterest,
  keepSelectedChatShown,
  watchKnownUsers,
  watchSupersededBuild,
  ...roomWork,
];
