import { useDeferredValue, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { setSettingsCategory } from "@/shell/navigation/navigation-state";
import { cn } from "@/ui/cn";
import { LanguageSwitcher } from "./LanguageSwitcher";
import { SETTINGS_PAGES, settingsList } from "./pages";
import { SignOutSection } from "./SignOutSection";
import { SettingsShell } from "./shell/SettingsShell";

const firstPage = "appearance";

type Props = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Without one the dialog opens at the page that it showed last. */
  initialCategory?: string;
};

/** The settings of the application. Stays mounted while closed, to remember its page. */
export function AppSettingsDialog({ open, onOpenChange, initialCategory }: Props) {
  const translate = useTranslate();
  const [selectedId, setSelectedId] = useState(initialCategory ?? firstPage);
  // Whoever asks for a page gets it; nobody's wish leaves the page as it was.
  const wantedId = open ? initialCategory : undefined;
  const [lastWantedId, setLastWantedId] = useState(wantedId);
  if (wantedId !== lastWantedId) {
    setLastWantedId(wantedId);
    if (wantedId) setSelectedId(wantedId);
  }
  // A heavy page is prepared behind the one on screen.
  const shownId = useDeferredValue(selectedId);

  const select = (id: string) => {
    setSelectedId(id);
    setSettingsCategory(id);
  };
  const groups = settingsList.map(({ id, label, items }) => ({
    id,
    label: label && translate(`ulmera.settings.nav.${label}`),
    items: items.map((item) => ({
      ...item,
      label: translate(`ulmera.settings.nav.${item.label}`),
    })),
  }));
  const Page = SETTINGS_PAGES.get(shownId);
  return (
    <SettingsShell
      open={open}
      onOpenChange={onOpenChange}
      title={translate("ulmera.settings.title")}
      groups={groups}
      activeId={selectedId}
      onSelectId={select}
      sidebarFooter={<LanguageSwitcher />}
    >
      <div
        key={shownId}
        ref={beginAtTop}
        className={cn(
          "flex min-h-full flex-col",
          shownId !== selectedId && "pointer-events-none opacity-60",
        )}
      >
        {shownId === "logout" && <SignOutSection onCancel={() => setSelectedId(firstPage)} />}
        {Page && <Page />}
      </div>
    </SettingsShell>
  );
}

/** The area that scrolls stays when the page in it changes. */
function beginAtTop(page: HTMLElement | null) {
  page?.parentElement?.scrollTo(0, 0);
}
