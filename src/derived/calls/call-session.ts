import type { MediaPolicy, StreamTier } from "@proto/ulmera/v1/domain/call_pb";
import { randomText } from "@/lib/random-text";
import { derived } from "@/lib/store/derived";
import { type Readable, ValueStore } from "@/lib/store/value-store";
import { postCallClaim } from "./call-claims";
import { writeCallResumeId } from "./call-resume";

/**
 * The call that this page takes part in. `src/calls/session` begins and ends it; while it stands, the
 * media room is connected.
 *
 *     idle → connecting (a join is on its way) → active → idle
 *
 * Whoever moves from one call to another is connecting and active at once.
 */
export type CallSession = {
  readonly callId: string;
  /** Null when no chat of the user's has this call: they came by a link. */
  readonly chatId: string | null;
  /** That chat, or the forum of a topic: whoever loses it is out of the call. */
  readonly communityId: string | null;
  /** Lets the holder into the media room. It must never leave the page. */
  readonly livekitToken: string;
  readonly livekitUrl: string;
  readonly mediaPolicy: MediaPolicy | null;
};

/** Where a minimised call is. */
export enum CallMinimizedMode {
  /** A card below the chat list. */
  Docked = "docked",
  /** A window that can be moved. */
  Floating = "floating",
}

export type CallState = {
  readonly activeSession: CallSession | null;
  /** Another one for each session, so that the end of an old one can't hit a newer one. */
  readonly instanceId: string | null;
  readonly isMinimized: boolean;
  readonly minimizedMode: CallMinimizedMode;
  readonly isConnecting: boolean;
};

const idle: CallState = {
  activeSession: null,
  instanceId: null,
  isMinimized: false,
  minimizedMode: CallMinimizedMode.Docked,
  isConnecting: false,
};

const callState = new ValueStore(idle);
/** Called by its name, it would bring the whole schema to whoever signs in. */
const unspecified: StreamTier = 0;
const screenTier = new ValueStore<StreamTier>(unspecified);
const isReconnecting = new ValueStore(false);

export const callStateStore: Readable<CallState> = callState;
/** While there is one, nothing may reload the page. */
export const activeCallSessionStore = derived(() => callState.get().activeSession);
export const callConnectingStore = derived(() => callState.get().isConnecting);
/** The call lies over the whole app. */
export const isCallInFullStore = derived(() => {
  const { activeSession, isConnecting, isMinimized } = callState.get();
  return isConnecting || (activeSession !== null && !isMinimized);
});
/** How well the own screen is shared. */
export const screenTierStore: Readable<StreamTier> = screenTier;
/** The media room has lost its line and looks for it. Meanwhile nothing ends the call. */
export const callReconnectingStore: Readable<boolean> = isReconnecting;

const change = (fields: Partial<CallState>) => callState.set({ ...callState.get(), ...fields });

export const setCallConnecting = (isConnecting: boolean): void => change({ isConnecting });
export const setCallMinimized = (isMinimized: boolean): void => change({ isMinimized });
export const setCallMinimizedMode = (minimizedMode: CallMinimizedMode): void =>
  change({ minimizedMode });
export const setScreenTier = (tier: StreamTier): void => screenTier.set(tier);
export const setCallReconnecting = (flag: boolean): void => isReconnecting.set(flag);

/** The call that the user left last. */
let leftCallId: string | null = null;

export function markCallLeftBySelf(callId: string): void {
  leftCallId = callId;
}

/** False for whoever was removed. */
export const wasCallLeftBySelf = (callId: string): boolean => callId === leftCallId;

/** Only the joins of `src/calls/session` set one. */
export function setCallSession(session: CallSession | null): void {
  // Whoever has come back can be removed again.
  if (session?.callId === leftCallId) leftCallId = null;
  const instanceId = session && randomText();
  change({ activeSession: session, instanceId, isConnecting: false });
  screenTier.set(session?.mediaPolicy?.defaultScreen ?? unspecified);
  isReconnecting.set(false);
  writeCallResumeId(session?.callId ?? null);
  if (session) postCallClaim(session.callId);
}

/** Tells the service nothing. With an instance it ends that session alone, and never what comes next. */
export function endCallSessionLocally(instanceId?: string | null): void {
  const { instanceId: current, isConnecting } = callState.get();
  if (instanceId && instanceId !== current) return;
  writeCallResumeId(null);
  callState.set({ ...idle, isConnecting });
  screenTier.set(unspecified);
  isReconnecting.set(false);
}
