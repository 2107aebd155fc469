/*
 * Holds the table of desktop builds and makes a full address from an entry and the configured
 * base.
 */
import { Apple, AppWindow, type LucideIcon, Terminal } from "lucide-react";
import type { KeyTail } from "@/i18n/keys";
import { appConfig } from "@/lib/app-config";

type Download = { label: KeyTail<"ulmera.app.downloads.">; path: string; Icon: LucideIcon };

/**
 * The entries are checked against Download but keep their literal keys, so naming a build that
 * isn't there fails to compile.
 */
export const downloads = {
  win: { label: "win", path: "win/x64/Ulmera-Setup-latest-x64.exe", Icon: AppWindow },
  macArm64: { label: "macArm64", path: "mac/arm64/Ulmera-latest-arm64.dmg", Icon: Apple },
  macX64: { label: "macX64", path: "mac/x64/Ulmera-latest-x64.dmg", Icon: Apple },
  linux: { label: "linux", path: "linux/x64/Ulmera-latest-x64.AppImage", Icon: Terminal },
} as const satisfies Record<string, Download>;

/**
 * Doesn't check the base itself: DownloadAppButtons shows no links when it is unset.
 */
export const addressOf = ({ path }: Download): string =>
  `${appConfig.releases.baseUrl}/ulmera/${path}`;
