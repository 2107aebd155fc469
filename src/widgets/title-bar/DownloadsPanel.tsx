/*
 * Draws the entries of the shared `transfers` map as a panel with a heading, a close button and
 * one row per transfer. The panel derives a sorted array from the map, and each row takes what it
 * shows from the `Transfer` it is handed, so neither component keeps a copy of its own. The clear
 * buttons act on the shared store by calling `clearFinishedTransfers` or `removeTransfer`. Closing
 * is left to the parent through `onClose`.
 */
import { Check, CircleAlert, Download, FolderOpen, Upload, X } from "lucide-react";
import { revealInFolder } from "@/client/files/saved-paths";
import {
  clearFinishedTransfers,
  removeTransfer,
  type Transfer,
  transfers,
} from "@/client/files/transfers";
import { useTranslate } from "@/i18n/i18n";
import { isDesktopApp } from "@/lib/desktop";
import { useDerived } from "@/lib/store/hooks";
import { ellipsizeFileName } from "@/text/file-texts";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { IconButton } from "@/ui/controls/IconButton";
import { IconTile } from "@/ui/controls/IconTile";
import { Progress } from "@/ui/controls/Progress";

/**
 * Limit handed to `ellipsizeFileName`; the row's `title` still carries the full name.
 */
const longestName = 32;

/** Every file on its way, the running ones first, and those that have arrived. */
export function DownloadsPanel({ onClose }: { onClose: () => void }) {
  const translate = useTranslate();
  // The entries are spread into a new array because `sort` needs one and reorders in place. If
  // only `b` is active the first difference is 1 - 0 = 1, which puts `b` first; if both or neither
  // are active it is 0, and the later start wins.
  const rows = useDerived(
    () =>
      [...transfers.entries()].sort(
        ([, a], [, b]) =>
          Number(b.state === "active") - Number(a.state === "active") ||
          b.startedAtMs - a.startedAtMs,
      ),
    [],
  );
  // Failed and canceled transfers count as finished here, not just those that are done.
  const hasFinished = rows.some(([, { state }]) => state !== "active");
  return (
    <section aria-label={translate("ulmera.left.downloads.title")}>
      <header className="flex h-11 items-center gap-1 pr-1.5 pl-3.5">
        <h2 className="min-w-0 flex-1 truncate font-bold font-title text-sm">
          {translate("ulmera.left.downloads.title")}
        </h2>
        {hasFinished && (
          <Button variant="link" className="mr-2 text-xs" onClick={clearFinishedTransfers}>
            {translate("ulmera.left.downloads.clearAll")}
          </Button>
        )}
        <IconButton
          size="sm"
          icon={<X />}
          aria-label={translate("ulmera.left.statusPopover.close")}
          onClick={onClose}
        />
      </header>
      {rows.length === 0 ? (
        <p className="px-3.5 pb-4 text-muted-foreground text-sm">
          {translate("ulmera.left.downloads.empty")}
        </p>
      ) : (
        <ul className="max-h-96 overflow-y-auto px-2 pb-2">
          {rows.map(([key, info]) => (
            <DownloadRow key={key} transferKey={key} info={info} />
          ))}
        </ul>
      )}
    </section>
  );
}

/**
 * Success and failure outrank the direction. A canceled transfer falls through to the arrow, just
 * as an active one does.
 */
function iconOf({ state, kind }: Transfer) {
  if (state === "done") return <Check />;
  if (state === "error") return <CircleAlert />;
  return kind === "upload" ? <Upload /> : <Download />;
}

/**
 * Last part of the translation key for a finished transfer, so a `save` reads `kind.saved`.
 */
const arrived = { upload: "upload", save: "saved", download: "downloaded" } as const;

function DownloadRow({ transferKey, info }: { transferKey: string; info: Transfer }) {
  const translate = useTranslate();
  const { kind, name, state, received, total, savedPath } = info;
  // Looks up the text by state. The active one is empty because a progress bar takes its place.
  const status = {
    active: "",
    error: translate("ulmera.left.downloads.failed"),
    canceled: translate("ulmera.left.downloads.canceled"),
    done: translate(`ulmera.left.downloads.kind.${arrived[kind]}`),
  }[state];
  // With a `total` of 0 the bar gets undefined instead of a division by zero; 1 of 3 bytes gives
  // 33. A row can be cleared only once it is no longer active.
  return (
    <li className="flex min-h-12 items-center gap-2.5 rounded-lg px-1.5">
      <IconTile
        className={cn(state === "error" && "bg-destructive/20 text-destructive-text")}
        icon={iconOf(info)}
      />
      <div className="min-w-0 flex-1">
        <p className="truncate text-sm" title={name}>
          {name ? ellipsizeFileName(name, longestName) : translate("ulmera.left.downloads.unnamed")}
        </p>
        {state === "active" ? (
          <Progress
            className="mt-1.5"
            value={total > 0 ? Math.round((received / total) * 100) : undefined}
          />
        ) : (
          <p
            className={cn(
              "text-xs",
              state === "error" ? "text-destructive-text" : "text-muted-foreground",
            )}
          >
            {status}
          </p>
        )}
      </div>
      {isDesktopApp && state === "done" && kind === "save" && savedPath && (
        <IconButton
          size="sm"
          icon={<FolderOpen />}
          title={translate("ulmera.left.downloads.reveal")}
          onClick={() => revealInFolder(savedPath)}
        />
      )}
      {state !== "active" && (
        <IconButton
          size="sm"
          icon={<X />}
          title={translate("ulmera.left.downloads.clear")}
          onClick={() => removeTransfer(transferKey)}
        />
      )}
    </li>
  );
}
