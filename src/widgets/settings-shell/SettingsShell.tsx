import { type ReactNode, useState } from "react";
import { useHistoryLayer } from "@/ui/history/use-history-layer";
import { OverlayPanel, OverlayRoot } from "@/ui/overlays/OverlayPanel";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { NavColumn } from "./NavColumn";
import type { SettingsNavGroup } from "./nav-entry";
import { PageColumn } from "./PageColumn";

type ShellProps = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: string;
  subtitle?: string;
  groups: readonly SettingsNavGroup[];
  activeId: string;
  /** The entry whose page stands there, while that of the active one is still made ready. */
  shownId?: string;
  onSelectId: (id: string) => void;
  /** The page of the active entry. */
  children: ReactNode;
  sidebarFooter?: ReactNode;
  /** In a compact window it stands in the page's header, instead of the close button. */
  compactAction?: ReactNode;
};

const forms = {
  dialog:
    "h-[calc(var(--app-h)*0.8)] w-[95vw] flex-row gap-0 overflow-hidden p-0 sm:max-w-[1024px]",
  page: "",
};

/** A dialog of many pages: a list beside the chosen page, in a compact window one after the other. */
export function SettingsShell(props: ShellProps) {
  const form = useWindowSizeClass() === "compact" ? "page" : "dialog";
  return (
    <OverlayRoot open={props.open} onOpenChange={props.onOpenChange}>
      <OverlayPanel
        form={form}
        className={forms[form]}
        aria-describedby={undefined}
        onOpenAutoFocus={focusActiveEntry}
      >
        <Columns {...props} isCompact={form === "page"} />
      </OverlayPanel>
    </OverlayRoot>
  );
}

function focusActiveEntry(event: Event) {
  const panel = event.currentTarget as Element;
  const entry = panel.querySelector<HTMLElement>('[aria-current="page"]');
  if (!entry) return;
  event.preventDefault();
  entry.focus();
}

/** Lives as long as the dialog is open, so that every opening begins with the list. */
function Columns({
  open,
  onOpenChange,
  onSelectId,
  children,
  sidebarFooter,
  compactAction,
  isCompact,
  shownId,
  ...list
}: ShellProps & { isCompact: boolean }) {
  /** What a compact window shows; who turns the phone while reading a page stays there. */
  const [view, setView] = useState<"list" | "page" | "list again">(isCompact ? "list" : "page");
  const isPageAlone = isCompact && view === "page";
  const backToList = () => setView("list again");
  useHistoryLayer(open && isPageAlone, backToList);

  const select = (id: string) => {
    setView("page");
    onSelectId(id);
  };
  const close = () => onOpenChange(false);
  const pageId = shownId ?? list.activeId;
  const active = list.groups.flatMap(({ items }) => items).find(({ id }) => id === pageId);
  /** A page that leaves the list while it is read keeps its name. */
  const [shown, setShown] = useState({ id: pageId, title: active?.label });
  if (active && (active.id !== shown.id || active.label !== shown.title)) {
    setShown({ id: active.id, title: active.label });
  }
  return (
    <>
      {!isPageAlone && (
        <NavColumn
          {...list}
          footer={sidebarFooter}
          onSelectId={select}
          isCompact={isCompact}
          isReturn={view === "list again"}
          close={close}
        />
      )}
      {(isPageAlone || !isCompact) && (
        <PageColumn
          dialogTitle={isPageAlone ? list.title : undefined}
          title={active?.label ?? (shown.id === pageId ? shown.title : undefined)}
          onBack={isPageAlone ? backToList : undefined}
          close={close}
          compactAction={compactAction}
        >
          {children}
        </PageColumn>
      )}
    </>
  );
}
