import { Lock } from "lucide-react";
import type { PermissionFlag } from "@/client/permission-flags";
import { useTranslate } from "@/i18n/i18n";
import { EmptyState } from "@/ui/controls/EmptyState";

/** In place of a page that the user has no right to, or has it no more. */
export function MissingRight({ right }: { right: PermissionFlag }) {
  const translate = useTranslate();
  const permission = translate(`ulmera.settings.peer.roles.perm.${right}`);
  return (
    <EmptyState
      icon={<Lock />}
      title={translate("ulmera.errors.permissionDeniedNamed", { permission })}
    />
  );
}
