import { type UlmeraClient, ulmera, ulmeraOrNull } from "@/client/current-client";
import type { ClientWork } from "@/client/tasks/client-work";
import type { JoinedCall } from "@/client/zones/calls-zone";
import { writeCallResumeId, writeCallResumeMuted } from "@/derived/calls/call-resume";
import {
  CallMinimizedMode,
  type CallSession,
  callStateStore,
  setCallConnecting,
  setCallMinimized,
  setCallMinimizedMode,
  setCallSession,
  wasCallLeftBySelf,
} from "@/derived/calls/call-session";
import { chatIdOfCall } from "@/derived/calls/roster";
import { communityIdOf } from "@/derived/chats/permissions";
import { trackAnalytics } from "@/identity/analytics";
import { SingleFlight } from "@/lib/single-flight";
import { uuidToString } from "@/schema/ids";
import { previewInviteLink } from "@/shell/links/link-previews";
import { pageLog } from "@/telemetry/page-log";
import { isDialogOpen } from "@/ui/overlays/is-dialog-open";
import { SyncPhase } from "@/wire/phases";
import { reportEnd } from "./ending";

/**
 * How a page gets into a call. Each call or link has at most one join on its way, and none waits for
 * the answer to another. The user may change their mind before it comes, by Cancel or by another call:
 * then it opens nothing, and its call is left again. Whoever waits for it gets null.
 */
const joins = new SingleFlight<CallSession | null>();

const longestWaitForChatsMs = 5000;

/**
 * What the user wants to get into, by the key of its join; null after Cancel. `isBack`: the page was
 * loaded anew, and nobody has pressed anything.
 */
let wanted: { readonly key: string; readonly isBack: boolean } | null = null;

/** Calls that let the user in when they didn't want to get there any more. */
const lateCalls = new Set<string>();

/** Whoever comes back at once must not be taken out by the leave before that. */
let leaving: Promise<unknown> = Promise.resolve();

type Answer = Pick<JoinedCall, "livekitToken" | "livekitUrl"> &
  Partial<JoinedCall> & { readonly callId: string };

/** Fails when the service refuses, unless the user doesn't want to get there any more. */
export function joinCall(callId: string): Promise<CallSession | null> {
  const { activeSession, isConnecting } = callStateStore.get();
  // On the way to another call the old one is left already, though it still stands there.
  if (activeSession?.callId === callId && !wasCallLeftBySelf(callId)) {
    wanted = null;
    if (isConnecting) setCallConnecting(false);
    return Promise.resolve(activeSession);
  }
  return join(callId, askById(callId));
}

/**
 * Takes the user back after a reload, as they were: whoever was muted stays so, and whoever went on by
 * phone while the page loaded goes on there.
 */
export const rejoinCall = (callId: string): Promise<CallSession | null> =>
  join(callId, askToReturn(callId), { isBack: true });

/** For somebody with an account, who takes part under their own name. */
export async function joinCallByLink(secret: string): Promise<CallSession | null> {
  // A join leaves the running call first, which would end it for somebody who is alone there.
  if (callStateStore.get().activeSession) {
    const callId = await callBehind(secret);
    if (callId !== null && callId === callStateStore.get().activeSession?.callId) {
      setCallMinimized(false);
      return joinCall(callId);
    }
  }
  return join(`link:${secret}`, async (client) => {
    const { stores, calls } = client;
    const self = stores.users.get(stores.selfId.get() ?? "");
    const answer = await calls.joinAsGuest(secret, self?.displayName || "user");
    const callId = uuidToString(answer.me?.callId);
    if (callId === null) throw new Error("join by link: response without call id");
    if (chatIdOfCall(stores.chats, callId) === null) await whenInStep(client);
    return { ...answer, callId };
  });
}

/** A page that opened with the link may not know its chats yet, and would take the call for a stranger's. */
async function whenInStep({ stores: { syncPhase } }: UlmeraClient): Promise<void> {
  if (syncPhase.get() === SyncPhase.Live) return;
  await new Promise<void>((resolve) => {
    const end = () => {
      stop();
      clearTimeout(timer);
      resolve();
    };
    const timer = setTimeout(end, longestWaitForChatsMs);
    const stop = syncPhase.listen(() => {
      if (syncPhase.get() === SyncPhase.Live) end();
    });
  });
}

/** Null when that can't be found out: the join says what is wrong. */
async function callBehind(secret: string): Promise<string | null> {
  const preview = await previewInviteLink(secret).catch(() => null);
  return preview?.kind.case === "call" ? uuidToString(preview.kind.value.chat?.callId) : null;
}

/** The user doesn't want to wait for the answer. */
export function cancelJoin(): void {
  if (wanted?.isBack) writeCallResumeId(null);
  wanted = null;
  setCallConnecting(false);
  leaveLateCalls();
}

/** The page was in this call before it was loaded anew. Now the user has chosen another one, or this. */
export function forgetCallOfBefore(callId: string): void {
  writeCallResumeId(callStateStore.get().activeSession?.callId ?? null);
  lateCalls.add(callId);
  leaveLateCalls();
}

/** Whoever has signed out leaves no call to the next user, nor one that is on its way. */
export const endCallsWithClient: ClientWork = () => () => {
  joins.forget();
  lateCalls.clear();
  cancelJoin();
  void reportEnd("signedOut");
};

/** Null when there is nothing to ask for. */
type Ask = (client: UlmeraClient) => Promise<Answer | null>;

const askById =
  (callId: string): Ask =>
  async ({ calls }) => ({ ...(await calls.join(callId)), callId });

const askToReturn =
  (callId: string): Ask =>
  async (client) => {
    const isElsewhere = await client.calls.isElsewhere(callId);
    // Somebody may have pressed the button meanwhile.
    return isElsewhere && wanted?.isBack ? null : askById(callId)(client);
  };

async function join(key: string, ask: Ask, { isBack = false } = {}): Promise<CallSession | null> {
  const client = ulmera();
  wanted = { key, isBack };
  setCallConnecting(true);
  return joins.run(key, () => joinWhileWanted(client, key, ask).finally(() => leaveLateCalls()));
}

async function joinWhileWanted(
  client: UlmeraClient,
  key: string,
  ask: Ask,
): Promise<CallSession | null> {
  const isWanted = () => wanted?.key === key && ulmeraOrNull() === client;
  try {
    const { activeSession } = callStateStore.get();
    if (activeSession && !wasCallLeftBySelf(activeSession.callId)) leaving = reportEnd("movedOn");
    await leaving;
    if (!isWanted()) return null;
    const answer = await ask(client);
    if (answer === null) {
      if (isWanted()) cancelJoin();
      return null;
    }
    if (isWanted()) return open(client, answer);
    // Whoever is in it elsewhere goes on there: the service sees to that.
    if (ulmeraOrNull() === client) lateCalls.add(answer.callId);
    return null;
  } catch (error) {
    const isByLink = key.startsWith("link:");
    const [name, fields] = isByLink ? ["joinCallByLink", {}] : ["joinCall", { callId: key }];
    pageLog("web", "error", `[useCall] ${name} FAILED`, { error: String(error), ...fields });
    if (!isWanted()) return null;
    wanted = null;
    setCallConnecting(false);
    throw error;
  }
}

/** Not while another answer is on its way: it may lead to the very same call, as a link does. */
function leaveLateCalls(): void {
  const { activeSession, isConnecting } = callStateStore.get();
  if (isConnecting) return;
  for (const callId of lateCalls) {
    if (callId === activeSession?.callId) continue;
    leaving = ulmera()
      .calls.leave(callId)
      .catch((err) => {
        const fields = { err: String(err) };
        pageLog("web", "warn", "[useCall] transition leave failed (ignoring)", fields);
      });
  }
  lateCalls.clear();
}

function open(client: UlmeraClient, answer: Answer): CallSession {
  const { callId, livekitToken, livekitUrl, mediaPolicy = null } = answer;
  const chatId = chatIdOfCall(client.stores.chats, callId);
  const communityId = communityIdOf(client.stores.chats.get(chatId ?? ""));
  const session = { callId, chatId, communityId, livekitToken, livekitUrl, mediaPolicy };
  // Whoever presses a button to join wants to be heard.
  if (!wanted?.isBack) writeCallResumeMuted(false);
  wanted = null;
  setCallSession(session);
  // Settings or a half-written form would hide the call, and mustn't be closed for it.
  if (isDialogOpen()) {
    setCallMinimizedMode(CallMinimizedMode.Floating);
    setCallMinimized(true);
  }
  openCallTimelines(client, session);
  trackAnalytics("call_join");
  return session;
}

/** Loads what is written in the call and in its chat. What fails loads when somebody looks at it. */
function openCallTimelines({ stores, timeline }: UlmeraClient, session: CallSession): void {
  const { callId, chatId } = session;
  const ofCall = uuidToString(stores.calls.get(callId)?.timelineId);
  const ofChat = uuidToString(stores.chats.get(chatId ?? "")?.timelineId);
  if (ofCall) timeline.open(ofCall).catch(() => {});
  if (ofChat) timeline.open(ofChat, { background: true }).catch(() => {});
}
