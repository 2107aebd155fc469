/*
 * Draws a shared document by name, size and origin, with a jump to its message and a button for
 * the download. The row works without a file record, but then has neither size nor button. The
 * state of the download comes from `useFileDownload`, and the same button starts and cancels it.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { ArrowDown, Check, X } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { formatBytes } from "@/text/file-texts";
import { lastMessagePreview } from "@/text/previews";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { TransferRing } from "@/widgets/media/UploadProgressRing";
import { useFileDownload } from "@/widgets/media/use-file-download";
import { joined } from "../joined";
import { PanelRowText, panelRowStyles } from "../PanelRowButton";
import type { SharedRowProps } from "./row-props";

type Props = SharedRowProps & { file: MediaFile | undefined };

/** A document: leads to its message, with a button that downloads it. */
export function SharedFileRow({ item: { message }, file, origin, onJump }: Props) {
  const { files } = ulmera().stores;
  const translate = useTranslate();
  const words = useDerived(() => lastMessagePreview(message, { files }), [message, files]);
  // The first text that isn't empty wins: file name, preview of the message, then the general
  // word. The download gets this name too.
  const name = file?.fileName || words || translate("ulmera.right.info.kindLabel.files");
  const size = file ? formatBytes(file.size) : "";
  return (
    <div className={panelRowStyles}>
      {file && <DownloadButton file={file} name={name} />}
      <button
        type="button"
        onClick={onJump}
        className={`flex min-h-10 min-w-0 flex-1 items-center rounded-lg text-left ${focusRing}`}
      >
        <PanelRowText title={name} sub={joined(size, origin)} />
      </button>
    </div>
  );
}

/**
 * A component of its own, because its hook needs a file and hooks can't be called conditionally
 * within the row.
 */
function DownloadButton({ file, name }: { file: MediaFile; name: string }) {
  const translate = useTranslate();
  const { progress, savedPath, save, cancel } = useFileDownload(uuidToString(file.id), name);
  // Compared with null, since a progress of 0 is a running download too.
  const isRunning = progress !== null;
  // The label names what a press does now; the file name is added for screen readers, which would
  // otherwise hear the same word on each row.
  const label = translate(`ulmera.right.info.${isRunning ? "cancel" : "download"}`);
  return (
    <button
      type="button"
      title={label}
      aria-label={`${label}: ${name}`}
      onClick={isRunning ? cancel : save}
      className={cn(
        "touchable relative grid size-9 shrink-0 place-items-center [&>svg:last-child]:size-4 [&>svg:last-child]:stroke-2",
        isRunning ? "rounded-full" : "rounded-lg bg-primary-soft text-primary-soft-foreground",
        focusRing,
      )}
    >
      {isRunning && <TransferRing progress={progress} />}
      {isRunning ? <X /> : savedPath ? <Check /> : <ArrowDown />}
    </button>
  );
}
