import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { onCallClaim } from "@/derived/calls/call-claims";
import {
  type CallSession,
  callStateStore,
  endCallSessionLocally,
  markCallLeftBySelf,
  wasCallLeftBySelf,
} from "@/derived/calls/call-session";
import { translate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import { trackAnalytics } from "@/identity/analytics";
import { isLossTold } from "@/shell/notifications/tell-of-loss";
import { uiSounds } from "@/shell/ui-sounds";
import { pageLog } from "@/telemetry/page-log";

/**
 * Why the call of this page ends, and what comes of it: what is heard, said, sent and kept. All others
 * only report what they notice, and at once.
 */
type Consequences = {
  readonly isHeard?: true;
  readonly text?: TextKey;
  readonly textClass?: string;
  /** The service is told that the user has gone. */
  readonly isSent?: true;
  /** The call stays in sight until the next one stands, or the roster has heard of it. */
  readonly isKept?: true;
};

/** Nobody takes the user's call. On a phone the text would lie over the button that calls again. */
const notTaken = { isHeard: true, isSent: true, textClass: "max-sm:mt-17" } as const;

const plainEnds = {
  left: { isHeard: true, isSent: true },
  /** The user is on the way to another call. */
  movedOn: { isSent: true, isKept: true },
  /** Another page of the same person is in the call now. */
  takenOver: {},
  signedOut: {},
  declined: { ...notTaken, text: "ulmera.calls.outgoing.declined" },
  busy: { ...notTaken, text: "ulmera.calls.outgoing.busy" },
  timeout: { ...notTaken, text: "ulmera.calls.outgoing.noAnswer" },
} as const satisfies Record<string, Consequences>;

/**
 * Several of these may be reported of one thing: the news of the room, of the roster and of the chats
 * come over lines of their own, in any order. What stands first here counts.
 */
const unclearEnds = {
  /** The room says that somebody took the user out. */
  removed: { isHeard: true, isSent: true, text: "ulmera.calls.moderation.kicked" },
  /** The call is gone, as with its chat. */
  deleted: { isHeard: true },
  lineLost: { isHeard: true, isSent: true, text: "ulmera.calls.tile.connectionLost" },
  /** The roster has others, but not the user. */
  unlisted: { isHeard: true, text: "ulmera.calls.moderation.kicked" },
  /** Nobody is in the call any more. */
  emptied: {},
  /** The room never let the user in: it does so, too, when they were removed on the way. */
  notLetIn: { isHeard: true, isSent: true, text: "ulmera.calls.tile.connectionLost" },
} as const satisfies Record<string, Consequences>;

type UnclearEnd = keyof typeof unclearEnds;
export type CallEnd = keyof typeof plainEnds | UnclearEnd;

const isUnclear = (end: CallEnd): end is UnclearEnd => end in unclearEnds;

/** How long all of them take to speak. */
const newsMs = 500;
const leaveVolume = 0.2;

type News = { readonly instanceId: string; readonly ends: Set<UnclearEnd> };
let news: News | null = null;

/**
 * With an instance only that session is meant: whoever belongs to an older one can't end a newer one.
 * What comes back ends when the service knows, or couldn't be told.
 */
export async function reportEnd(
  end: CallEnd,
  instanceId = callStateStore.get().instanceId,
): Promise<void> {
  const { activeSession, instanceId: current } = callStateStore.get();
  if (!activeSession || !current || instanceId !== current) return;
  if (!isUnclear(end)) return carryOut(activeSession, plainEnds[end]);
  if (news?.instanceId !== current) {
    news = { instanceId: current, ends: new Set() };
    setTimeout(decide, newsMs, news);
  }
  news.ends.add(end);
}

/** What the roster said a moment ago was late news of an earlier time in the call. */
export function reportListed(): void {
  news?.ends.delete("unlisted");
  news?.ends.delete("emptied");
  if (news?.ends.size === 0) news = null;
}

function decide(heard: News): void {
  if (news === heard) news = null;
  const { instanceId, ends } = heard;
  const { activeSession, instanceId: current } = callStateStore.get();
  const end = (Object.keys(unclearEnds) as UnclearEnd[]).find((known) => ends.has(known));
  if (!end || !activeSession || instanceId !== current) return;
  const { callId, chatId, communityId } = activeSession;
  // Then all this is news of the user's own doing.
  if (wasCallLeftBySelf(callId)) return void carryOut(activeSession, {});
  if (end === "unlisted") {
    pageLog("web", "info", "[call-observer] kicked from air — obeying", { callId });
  }
  const { text, ...others }: Consequences = unclearEnds[end];
  // Whoever lost the call's chat as well hears only of that.
  const isTold = [chatId, communityId].some((id) => id !== null && isLossTold(id));
  void carryOut(activeSession, isTold || !text ? others : { ...others, text });
}

async function carryOut(
  { callId }: CallSession,
  { isHeard, text, textClass, isSent, isKept }: Consequences,
): Promise<void> {
  if (isSent) markCallLeftBySelf(callId);
  if (isHeard) uiSounds.leave.play(leaveVolume);
  if (text) toast(translate(text), { className: textClass });
  if (!isKept) endCallSessionLocally();
  if (!isSent) return;
  try {
    await ulmera().calls.leave(callId);
    if (!isKept) trackAnalytics("call_leave");
  } catch (error) {
    // The service notices by itself that nobody is there any more.
    if (isKept) {
      const fields = { err: String(error) };
      pageLog("web", "warn", "[useCall] transition leave failed (ignoring)", fields);
    } else {
      const fields = { error: String(error) };
      pageLog("web", "error", "[useCall] leaveCall FAILED (cleaning up locally)", fields);
    }
  }
}

onCallClaim((callId) => {
  if (callStateStore.get().activeSession?.callId === callId) void reportEnd("takenOver");
});
