/*
 * Turns the table of downloads into a dropdown menu, one entry for each build in the table's
 * order, so a build added there shows up here by itself.
 */
import { ChevronDown } from "lucide-react";
import type { ComponentProps } from "react";
import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";
import { ActionMenu } from "@/ui/menus/ActionMenu";
import { addressOf, downloads } from "./downloads";

/** Opens the list of downloads for every system. */
export function OtherDownloads({ size }: Pick<ComponentProps<typeof Button>, "size">) {
  const translate = useTranslate();
  const items = Object.values(downloads).map((download) => ({
    kind: "action" as const,
    icon: <download.Icon />,
    label: translate(`ulmera.app.downloads.${download.label}`),
    // With "noopener" the new tab gets no hold on this page, and window.open returns null, so
    // there is no result to use.
    onSelect: () => void window.open(addressOf(download), "_blank", "noopener,noreferrer"),
  }));
  return (
    <ActionMenu
      mode="dropdown"
      items={items}
      trigger={
        <Button variant="outline" size={size} aria-label={translate("ulmera.app.downloads.other")}>
          <ChevronDown />
        </Button>
      }
    />
  );
}
