/*
 * Joins the handler groups of the timeline service, each kept in its own module, into one list.
 */
import type { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { interactionMethods } from "../bots/demo-bot";
import type { Handlers } from "../core/methods";
import { changeMethods } from "./change";
import { forwardMethods } from "./forward";
import { historyMethods } from "./history";
import { pinMethods } from "./pins";
import { pollMethods } from "./polls";
import { reactionMethods } from "./reactions";
import { readingMethods } from "./reading";
import { scheduledMethods } from "./scheduled";
import { searchMethods } from "./search";
import { sendingMethods } from "./sending";
import { threadMethods } from "./threads";
import { todoMethods } from "./todos";
import { writingMethods } from "./writing";

/**
 * A group may hold just some of the service's methods, as historyMethods does with getHistory
 * alone. The type therefore doesn't reveal a method that no group provides, and a new group must
 * be added here by hand.
 */
export const messageMethods: Handlers<typeof TimelineService>[] = [
  sendingMethods,
  interactionMethods,
  forwardMethods,
  changeMethods,
  historyMethods,
  searchMethods,
  readingMethods,
  writingMethods,
  reactionMethods,
  pinMethods,
  threadMethods,
  scheduledMethods,
  pollMethods,
  todoMethods,
];
