import { AnimatePresence, motion } from "motion/react";
import { callReconnectingStore } from "@/derived/calls/call-session";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { useIsEntering } from "@/media/use-media-room";
import { cn } from "@/ui/cn";
import { Spinner } from "@/ui/controls/Spinner";

type Props = {
  roomName: string;
  /** To another call. */
  isConnecting: boolean;
  /** Says by itself what the call waits for. */
  isRinging?: boolean;
};

/** Most rooms let somebody in sooner: the call would only flicker. */
const patienceSeconds = 0.8;

/**
 * Lies over a call whose room is to be another one, hasn't let the user in yet, or has lost its line.
 * The call stays in sight, and whoever doesn't want to wait for the line can leave.
 */
export function ConnectingOverlay({ roomName, isConnecting, isRinging = false }: Props) {
  const translate = useTranslate();
  const isReconnecting = useValue(callReconnectingStore);
  const isEntering = useIsEntering() && !isRinging;
  const isBack = isReconnecting && !isConnecting && !isEntering;
  return (
    <AnimatePresence>
      {(isConnecting || isEntering || isReconnecting) && (
        <motion.div
          initial={{ opacity: 0 }}
          animate={{
            opacity: 1,
            transition: { duration: 0.2, delay: isEntering ? patienceSeconds : 0 },
          }}
          exit={{ opacity: 0, transition: { duration: 0.2 } }}
          className={cn(
            "absolute inset-0 z-(--level-strip) grid place-items-center bg-overlay/60",
            !isConnecting && "pointer-events-none",
          )}
        >
          <div
            role="status"
            className="noise-surface flex min-w-76 max-w-[min(520px,calc(100%-2rem))] items-center gap-4 rounded-stage py-5 pr-7 pl-6"
          >
            <Spinner className="size-6 shrink-0" />
            <span className="grid min-w-0">
              <b className="truncate font-title">
                {translate(
                  isBack ? "ulmera.calls.overlay.reconnecting" : "ulmera.calls.overlay.connecting",
                )}
              </b>
              <span className="truncate text-sm">{roomName}</span>
            </span>
          </div>
        </motion.div>
      )}
    </AnimatePresence>
  );
}
