import { Shield } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { Tooltip } from "@/ui/controls/Tooltip";
import { useIsModerator } from "./use-person";

/** Stands beside the name of whoever may give and take others' rights. */
export function ModeratorMark({ userId }: { userId: string }) {
  const translate = useTranslate();
  const label = translate("ulmera.calls.tile.moderator");
  if (!useIsModerator(userId)) return null;
  return (
    <Tooltip label={label}>
      <Shield role="img" aria-label={label} className="shrink-0" />
    </Tooltip>
  );
}
