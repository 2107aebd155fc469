/*
 * Shows a strip for the first sync and for a connection that is not in order. The two conditions
 * are independent, so the strip opens for either and can hold two lines at once. The first comes
 * in as a prop and passes through useSteady, while the second comes from useConnectionStatus along
 * with the countdown and the retry action.
 */
import { RefreshCw, WifiOff } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";
import { Spinner } from "@/ui/controls/Spinner";
import { useConnectionStatus, useSteady } from "./connection-status";
import { SlideIn } from "./SlideIn";

const Line = ({ children }: { children: ReactNode }) => (
  <p className="flex h-10 items-center gap-2.5 px-3.5 [&>svg]:shrink-0">{children}</p>
);

/**
 * One element serves both lines; it has no state here, so it can be created once outside the
 * component.
 */
const spinner = <Spinner className="text-muted-foreground" />;

/** Tells that what is shown may not be the latest, and why. */
export function ConnectionStrip(props: { isInitialSyncing: boolean }) {
  const t = useTranslate();
  const isInitialSyncing = useSteady(props.isInitialSyncing, false);
  const { kind, seconds, retryNow } = useConnectionStatus();
  // Syncing means there is a connection to catch up over, so it gets the arrows; the other kinds
  // shown get the crossed-out signal. During "reconnectIn" the spinner gives way to the seconds
  // left and a button that retries at once.
  const Icon = kind === "syncing" ? RefreshCw : WifiOff;
  return (
    <SlideIn open={isInitialSyncing || kind !== "connected"} ms={150}>
      <div role="status" className="border-border border-b text-sm">
        {isInitialSyncing && (
          <Line>
            {spinner}
            <span className="truncate">{t("ulmera.left.sidebar.syncing")}</span>
          </Line>
        )}
        {kind !== "connected" && (
          <Line>
            {kind !== "reconnectIn" && spinner}
            <Icon
              aria-hidden="true"
              // A few times are enough: the line may stay away for hours.
              className="size-4 animate-bounce stroke-2 text-warning-text [animation-iteration-count:5] motion-reduce:animate-none"
            />
            <span className="min-w-0 flex-1 truncate tabular-nums">
              {kind === "reconnectIn" && t("ulmera.connection.retryIn", { count: seconds })}
              {kind === "waitingForNetwork" && t("ulmera.connection.waitingForNetwork")}
              {kind === "syncing" && t("ulmera.connection.syncing")}
            </span>
            {kind === "reconnectIn" && (
              <Button variant="link" className="text-xs" onClick={retryNow}>
                {t("ulmera.connection.retryNow")}
              </Button>
            )}
          </Line>
        )}
      </div>
    </SlideIn>
  );
}
