import { useEffect, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { iamClient } from "@/identity/identity";
import { SingleFlight } from "@/lib/single-flight";
import { reloadHold } from "@/shell/reload-hold";
import { Button } from "@/ui/controls/Button";
import { AuthPageShell } from "./AuthPageShell";

const askEveryMs = 5000;
const asking = new SingleFlight<void>();

/** The start of the page asks for more than one thing: once the service answers, it starts anew. */
const restartWhenReachable = () =>
  asking.run("config", async () => {
    try {
      const { data } = await iamClient.config.getPublicConfig(true);
      if (data && reloadHold.get() === null) location.reload();
    } catch {
      // Still out of reach.
    }
  });

/** Stands in for a screen that the service has to describe first. */
export function UnreachablePage() {
  const translate = useTranslate();
  const [isAsking, setAsking] = useState(false);
  useEffect(() => {
    const ask = () => void restartWhenReachable();
    const timer = setInterval(ask, askEveryMs);
    addEventListener("online", ask);
    return () => {
      clearInterval(timer);
      removeEventListener("online", ask);
    };
  }, []);
  const retry = async () => {
    setAsking(true);
    await restartWhenReachable();
    setAsking(false);
  };
  return (
    <AuthPageShell
      subtitle={translate("ulmera.errors.network")}
      actions={
        <Button size="lg" loading={isAsking} onClick={() => void retry()}>
          {translate("common.actions.retry")}
        </Button>
      }
    />
  );
}
