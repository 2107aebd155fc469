import { LogOut } from "lucide-react";
import { useDeferredValue, useEffect, useLayoutEffect, useRef, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { loadWhenIdle } from "@/lib/idle";
import { useValue } from "@/lib/store/hooks";
import { PartPlace } from "@/shell/lazy-part";
import { loadSoon } from "@/shell/load-ahead";
import { setSettingsCategory } from "@/shell/navigation/navigation-state";
import { listedPages, type SettingsGroup, settingsPages } from "@/shell/settings-pages";
import { cn } from "@/ui/cn";
import { LateSpinner } from "@/ui/controls/Spinner";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { SettingsShell } from "@/widgets/settings-shell/SettingsShell";
import { firstPage } from "./first-page";
import { LanguageSwitcher } from "./LanguageSwitcher";
import { SignOutSection } from "./SignOutSection";

type Props = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Without one the dialog opens at the page that it showed last. */
  initialCategory?: string;
};

/** As long as the dialog takes to come. */
const openingMs = 300;

/** Whoever looks at the list is about to open one of them. */
function loadPages(): void {
  loadSoon(...listedPages.get().map(({ Page }) => ({ load: async () => Page.load?.() })));
}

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
  // A heavy page is prepared behind the one on screen; on a phone that is the list.
  const lastId = useDeferredValue(selectedId);
  const shownId = useWindowSizeClass() === "compact" ? selectedId : lastId;
  useEffect(() => {
    if (open) return loadWhenIdle(loadPages, openingMs);
  }, [open]);
  const page = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // The area that scrolls stays when the page in it changes.
    if (shownId) page.current?.parentElement?.scrollTo(0, 0);
  }, [shownId]);

  const select = (id: string) => {
    setSelectedId(id);
    setSettingsCategory(id);
  };
  const pages = useValue(listedPages);
  const itemsOf = (wanted: SettingsGroup) =>
    pages
      .filter(({ group }) => group === wanted)
      .map(({ id, icon, label }) => ({
        id,
        icon,
        label: translate(`ulmera.settings.nav.${label}`),
      }));
  const signOut = { id: "logout", icon: LogOut, destructive: true };
  const groups = [
    { id: "account", label: translate("ulmera.settings.nav.account"), items: itemsOf("account") },
    { id: "app", label: translate("ulmera.settings.nav.appSettings"), items: itemsOf("app") },
    {
      id: "system",
      items: [
        ...itemsOf("system"),
        { ...signOut, label: translate("ulmera.settings.nav.signOut") },
      ],
    },
  ].filter(({ items }) => items.length > 0);
  const Page = useValue(settingsPages).find(({ id }) => id === shownId)?.Page;
  return (
    <SettingsShell
      open={open}
      onOpenChange={onOpenChange}
      title={translate("ulmera.settings.title")}
      groups={groups}
      activeId={selectedId}
      shownId={shownId}
      onSelectId={select}
      sidebarFooter={<LanguageSwitcher />}
    >
      <div
        ref={page}
        className={cn(
          "flex min-h-full flex-col",
          // One that is there in a moment dims nothing before.
          shownId !== selectedId &&
            "pointer-events-none opacity-60 transition-opacity delay-100 duration-100",
        )}
      >
        {shownId === "logout" && <SignOutSection onCancel={() => setSelectedId(firstPage)} />}
        {Page && (
          <PartPlace fallback={<LateSpinner className="m-auto size-6" />}>
            <Page key={shownId} />
          </PartPlace>
        )}
      </div>
    </SettingsShell>
  );
}
