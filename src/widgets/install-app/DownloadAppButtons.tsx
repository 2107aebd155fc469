import { Apple, AppWindow, ChevronDown, type LucideIcon, Terminal } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import { appConfig } from "@/lib/app-config";
import { isDesktopApp } from "@/lib/desktop";
import { detectPlatform, isMobileTouchDevice } from "@/shell/web-app/device";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { ButtonGroup } from "@/ui/controls/ButtonGroup";
import { ActionMenu } from "@/ui/menus/ActionMenu";
import { InstallAppButton } from "./InstallAppButton";

type Download = { label: KeyTail<"ulmera.app.downloads.">; path: string; Icon: LucideIcon };

const downloads = {
  win: { label: "win", path: "win/x64/Ulmera-Setup-latest-x64.exe", Icon: AppWindow },
  macArm64: { label: "macArm64", path: "mac/arm64/Ulmera-latest-arm64.dmg", Icon: Apple },
  macX64: { label: "macX64", path: "mac/x64/Ulmera-latest-x64.dmg", Icon: Apple },
  linux: { label: "linux", path: "linux/x64/Ulmera-latest-x64.AppImage", Icon: Terminal },
} as const satisfies Record<string, Download>;

const ownDownloads = {
  mac: downloads.macArm64,
  linux: downloads.linux,
  win: downloads.win,
  web: downloads.win,
};

const addressOf = ({ path }: Download): string => `${appConfig.releases.baseUrl}/ulmera/${path}`;

type Props = {
  className?: string;
  size?: "default" | "lg";
  /** As wide as what stands around it. */
  stretch?: boolean;
};

/** Leads to the desktop app for this system and the others; on phones it installs the page. */
export function DownloadAppButtons({ className, size = "default", stretch = false }: Props) {
  const translate = useTranslate();
  if (isDesktopApp) return null;
  if (isMobileTouchDevice()) {
    const width = stretch && "w-full";
    return <InstallAppButton variant="outline" size="lg" className={cn(width, className)} />;
  }
  if (!appConfig.releases.baseUrl) return null;
  const own = ownDownloads[detectPlatform()];
  const items = Object.values(downloads).map((download) => ({
    kind: "action" as const,
    icon: <download.Icon />,
    label: translate(`ulmera.app.downloads.${download.label}`),
    onSelect: () => void window.open(addressOf(download), "_blank", "noopener,noreferrer"),
  }));
  return (
    <ButtonGroup
      className={cn(size === "lg" && "w-100 max-w-full", stretch && "w-full", className)}
    >
      <Button asChild variant="outline" size={size} className="min-w-0 flex-1">
        <a href={addressOf(own)} target="_blank" rel="noopener noreferrer">
          <own.Icon />
          {translate("ulmera.app.downloads.button")}
        </a>
      </Button>
      <ActionMenu
        mode="dropdown"
        items={items}
        trigger={
          <Button
            variant="outline"
            size={size === "lg" ? "icon-lg" : "icon"}
            aria-label={translate("ulmera.app.downloads.other")}
          >
            <ChevronDown />
          </Button>
        }
      />
    </ButtonGroup>
  );
}
