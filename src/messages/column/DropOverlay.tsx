import { FileText, Image } from "lucide-react";
import { type DragEvent, type ReactNode, useEffect, useRef, useState } from "react";
import type { ChatCapabilities } from "@/derived/messages/capabilities";
import { useTranslate } from "@/i18n/i18n";
import { isSameRecord } from "@/lib/same";
import { cn } from "@/ui/cn";

/** Between leaving one element and entering the next. */
const hideAfterMs = 120;

const hasFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes("Files");

/** Marks files that are to be sent as they are. */
const asDocument = (file: File): File => Object.assign(file, { __ulmeraAsDocument: true });

type Zones = { asMedia: boolean; asFile: boolean };

/** Where files over a chat may be let go. None of them is no zone: the page refuses what it holds. */
function zonesFor({ dataTransfer }: DragEvent, caps: ChatCapabilities): Zones | null {
  const files = [...dataTransfer.items].filter(({ kind }) => kind === "file");
  // Safari tells only that there are files until they are let go: they may be anything.
  const has = (kind: RegExp) => files.length === 0 || files.some(({ type }) => kind.test(type));
  const asMedia = caps.canAttachPhotoVideo && has(/^(image|video)\//);
  const asFile = caps.canAttachFile || (caps.canAttachMusic && has(/^audio\//));
  return asMedia || asFile ? { asMedia, asFile } : null;
}

/** Takes files that are dropped on a view of messages. Its handlers belong to the whole view. */
export function useFileDrop(caps: ChatCapabilities, onDrop: (files: readonly File[]) => void) {
  const [overlay, setOverlay] = useState<Zones | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const dragOver = (event: DragEvent) => {
    const zones = hasFiles(event) ? zonesFor(event, caps) : null;
    if (!zones) return;
    event.preventDefault();
    clearTimeout(timer.current);
    if (!overlay || !isSameRecord(overlay, zones)) setOverlay(zones);
  };
  const take = (mark: (file: File) => File) => (event: DragEvent) => {
    // Text belongs to the field that it is let go in.
    if (!hasFiles(event)) return;
    event.preventDefault();
    event.stopPropagation();
    setOverlay(null);
    const files = [...event.dataTransfer.files].map(mark);
    if (files.length > 0) onDrop(files);
  };
  const dropAsIs = take((file) => file);
  return {
    handlers: {
      onDragEnter: dragOver,
      onDragOver: dragOver,
      onDragLeave: (event: DragEvent) => {
        event.preventDefault();
        clearTimeout(timer.current);
        timer.current = setTimeout(() => setOverlay(null), hideAfterMs);
      },
      onDrop: dropAsIs,
    },
    overlay: overlay && (
      <DropOverlay {...overlay} onDropMedia={dropAsIs} onDropFiles={take(asDocument)} />
    ),
  };
}

type OverlayProps = Zones & {
  onDropMedia: (event: DragEvent) => void;
  onDropFiles: (event: DragEvent) => void;
};

function DropOverlay({ asMedia, asFile, onDropMedia, onDropFiles }: OverlayProps) {
  const translate = useTranslate();
  return (
    <div className="absolute inset-0 z-(--level-float) flex flex-col gap-3 bg-chat-background/95 p-5 backdrop-blur-sm">
      {asMedia && (
        <DropZonePanel
          icon={<Image />}
          label={translate("ulmera.middle.dropArea.asMedia")}
          hint={translate("ulmera.middle.dropArea.asMediaHint")}
          onDrop={onDropMedia}
        />
      )}
      {asFile && (
        <DropZonePanel
          icon={<FileText />}
          label={translate("ulmera.middle.dropArea.asFile")}
          hint={translate("ulmera.middle.dropArea.asFileHint")}
          onDrop={onDropFiles}
        />
      )}
    </div>
  );
}

type ZoneProps = {
  icon: ReactNode;
  label: string;
  hint: string;
  onDrop: (event: DragEvent) => void;
};

function DropZonePanel({ icon, label, hint, onDrop }: ZoneProps) {
  const [isOver, setOver] = useState(false);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: who has no pointer uses the composer's button
    <div
      onDragOver={() => setOver(true)}
      onDragLeave={() => setOver(false)}
      onDrop={onDrop}
      className={cn(
        "flex flex-1 flex-col items-center justify-center gap-1 rounded-2xl border-2 border-dashed transition-colors [&_svg]:mb-2 [&_svg]:size-8",
        isOver
          ? "border-primary bg-primary-soft text-primary-soft-foreground"
          : "border-border-strong",
      )}
    >
      {icon}
      <b className="font-semibold text-base">{label}</b>
      <span className="text-muted-foreground">{hint}</span>
    </div>
  );
}
