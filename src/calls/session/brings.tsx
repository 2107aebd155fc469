import { Suspense } from "react";
import type { ClientWork } from "@/client/tasks/client-work";
import { takeCallResumeId, writeCallResumeId } from "@/derived/calls/call-resume";
import { setCallMinimized } from "@/derived/calls/call-session";
import { incomingCallStore } from "@/derived/calls/incoming-call";
import { useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { startPart } from "@/shell/lazy-part";
import { lazyWork } from "@/shell/lazy-work";
import {
  joinCall,
  joinCallByLink,
  leaveCall,
  leaveRunningCall,
  showCall,
  startCall,
} from "@/shell/requests/calls";
import { chatCallButtonSlot } from "@/shell/slots/chat-header";
import { loadPart } from "@/shell/stale-code";
import { toastError } from "@/ui/overlays/toast-error";
import { useOpenedOnce } from "@/ui/overlays/use-opened-once";
import { ChatCallButton } from "./ChatCallButton";

const load = () => import("./running");

/** It comes by itself: with what watches for calls, so that no update can take it away. */
const IncomingCallDialog = startPart(async () => (await load()).IncomingCallDialog);

function IncomingCallMount() {
  const wasRung = useOpenedOnce(useValue(incomingCallStore) !== null);
  return <Suspense>{wasRung && <IncomingCallDialog />}</Suspense>;
}

/** Whoever was in a call when the page was loaded anew doesn't wait for the rest of the app. */
const resumeCallAfterReload: ClientWork = (client) => {
  const callId = takeCallResumeId();
  if (callId === null) return () => {};
  // The page may be loaded anew before the call is back.
  writeCallResumeId(callId);
  const resume = async () => {
    const { resumeCall } = await load();
    return () => resumeCall(client, callId);
  };
  const stop = lazyWork(resume, 0)(client);
  return () => {
    stop();
    // The next one who signs in here has nothing to do with it.
    writeCallResumeId(null);
  };
};

/** Does what a button asks for, as soon as its code is there. */
async function run(use: (code: Awaited<ReturnType<typeof load>>) => Promise<unknown>) {
  try {
    await use(await loadPart(load));
  } catch (error) {
    toastError("ulmera.calls.joinFailed", error);
  }
}

export const brings: Brings = {
  mounts: [IncomingCallMount],
  work: [resumeCallAfterReload, lazyWork(async () => (await load()).watchCalls)],
  offers: [
    () => chatCallButtonSlot.fill(ChatCallButton),
    () => startCall.take(({ chatId }) => void run((code) => code.enterCallOf(chatId))),
    () =>
      joinCall.take(({ chatId }) => void run((code) => code.enterCallOf(chatId, { rings: false }))),
    () => leaveCall.take(() => void run((code) => code.leaveCall())),
    () => leaveRunningCall.take(({ done }) => void run((code) => code.leaveCall()).then(done)),
    () => showCall.take(() => setCallMinimized(false)),
    () =>
      joinCallByLink.take(({ secret, done }) => {
        loadPart(load)
          .then((code) => code.joinCallByLink(secret))
          .then(() => done(), done);
      }),
  ],
};
