import { Settings } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useRow, useValue } from "@/lib/store/hooks";
import { setSettingsOpen } from "@/shell/navigation/navigation-state";
import { IconButton } from "@/ui/controls/IconButton";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";

/** Who is signed in, and the way to the settings. */
export function SidebarFooter() {
  const t = useTranslate();
  const { stores } = ulmera();
  const me = useRow(stores.users, useValue(stores.selfId));
  return (
    <footer className="p-(--island-pad) pb-[max(var(--island-pad),var(--safe-bottom))]">
      <div className="floating-island flex h-14 items-center gap-2.5 rounded-2xl px-2.5">
        <UserAvatar user={me} size="sm" />
        <DisplayName user={me} className="flex-1 font-semibold" />
        <IconButton
          icon={<Settings />}
          title={t("ulmera.settings.title")}
          onClick={() => setSettingsOpen(true)}
        />
      </div>
    </footer>
  );
}
