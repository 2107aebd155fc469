import { LogOut } from "lucide-react";
import { activeCallSessionStore } from "@/derived/calls/call-session";
import { useTranslate } from "@/i18n/i18n";
import { useSession } from "@/identity/identity";
import { setSettingsOpen } from "@/shell/navigation/navigation-state";
import { leaveRunningCall } from "@/shell/requests/calls";
import { Button } from "@/ui/controls/Button";

/** A bad line keeps nobody signed in. */
const longestLeaveMs = 1000;

/** Without a session nobody can leave: the others would see the user until the service misses them. */
const callLeft = () =>
  new Promise<void>((resolve) => {
    if (activeCallSessionStore.get() === null) return resolve();
    setTimeout(resolve, longestLeaveMs);
    leaveRunningCall({ done: resolve });
  });

/** Asks before the user leaves. */
export function SignOutSection({ onCancel }: { onCancel: () => void }) {
  const translate = useTranslate();
  const { signOut } = useSession();
  const leave = () => {
    // Whoever signs in next must not find this question.
    setSettingsOpen(false);
    void callLeft().then(signOut);
  };
  return (
    <div className="m-auto flex flex-col items-center gap-1 py-6 text-center">
      <span className="mb-3 grid size-14 place-items-center rounded-full bg-destructive-soft text-destructive-text">
        <LogOut className="size-6" />
      </span>
      <h3 className="font-bold font-title text-lg">{translate("ulmera.settings.logout.title")}</h3>
      <p className="text-balance text-muted-foreground text-sm">
        {translate("ulmera.settings.logout.description")}
      </p>
      <div className="mt-5 flex gap-2">
        <Button variant="outline" onClick={onCancel}>
          {translate("common.actions.cancel")}
        </Button>
        <Button variant="destructive" onClick={leave}>
          {translate("ulmera.settings.logout.confirm")}
        </Button>
      </div>
    </div>
  );
}
