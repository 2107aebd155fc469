import { useTranslate } from "@/i18n/i18n";
import { appConfig } from "@/lib/app-config";
import { isDesktopApp } from "@/lib/desktop";
import { lazyPart, PartPlace } from "@/shell/lazy-part";
import { detectPlatform, isMobileTouchDevice } from "@/shell/web-app/device";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { ButtonGroup } from "@/ui/controls/ButtonGroup";
import { addressOf, downloads } from "./downloads";
import { InstallAppButton } from "./InstallAppButton";

/** Menus are much code, and the form for signing in must not wait for it. */
const OtherDownloads = lazyPart(async () => (await import("./OtherDownloads")).OtherDownloads);

const ownDownloads = {
  mac: downloads.macArm64,
  linux: downloads.linux,
  win: downloads.win,
  web: downloads.win,
};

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
  const menuSize = size === "lg" ? "icon-lg" : "icon";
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
      <PartPlace fallback={<Button variant="outline" size={menuSize} aria-hidden="true" />}>
        <OtherDownloads size={menuSize} />
      </PartPlace>
    </ButtonGroup>
  );
}
