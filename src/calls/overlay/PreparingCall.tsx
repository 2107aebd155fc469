import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";
import { Spinner } from "@/ui/controls/Spinner";
import { cancelJoin } from "../session/entry";

/** Until the service says where the call is. */
export function PreparingCall() {
  const translate = useTranslate();
  return (
    <div className="pointer-events-auto absolute inset-0 grid place-items-center bg-overlay/80 backdrop-blur-md">
      <div className="grid justify-items-center gap-4 text-overlay-foreground">
        <Spinner className="size-8" />
        <p role="status">{translate("ulmera.calls.overlay.preparing")}</p>
        <Button variant="ghost" onClick={cancelJoin}>
          {translate("ulmera.calls.overlay.cancel")}
        </Button>
      </div>
    </div>
  );
}
