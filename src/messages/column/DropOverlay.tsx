import { FileText, Image } from "lucide-react";
import { type DragEvent, type ReactNode, useEffect, useRef, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";

/** Between leaving one element and entering the next. */
const hideAfterMs = 120;

const hasFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes("Files");

/** Marks files that are to be sent as they are. */
const asDocument = (file: File): File => Object.assign(file, { __ulmeraAsDocument: true });

/** Takes files that are dropped on a view of messages. Its handlers belong to the whole view. */
export function useFileDrop(onDrop: (files: readonly File[]) => void) {
  const [overlay, setOverlay] = useState<{ hasMedia: boolean } | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const dragOver = (event: DragEvent) => {
    event.preventDefault();
    if (!hasFiles(event)) return;
    clearTimeout(timer.current);
    const hasMedia = [...event.dataTransfer.items].some(({ type }) =>
      /^(image|video)\//.test(type),
    );
    if (overlay?.hasMedia !== hasMedia) setOverlay({ hasMedia });
  };
  const take = (mark: (file: File) => File) => (event: DragEvent) => {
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

type OverlayProps = {
  hasMedia: boolean;
  onDropMedia: (event: DragEvent) => void;
  onDropFiles: (event: DragEvent) => void;
};

function DropOverlay({ hasMedia, onDropMedia, onDropFiles }: OverlayProps) {
  const translate = useTranslate();
  return (
    <div className="absolute inset-0 z-(--level-float) flex flex-col gap-3 bg-chat-background/85 p-5 backdrop-blur-sm">
      {hasMedia && (
        <DropZonePanel
          icon={<Image />}
          label={translate("ulmera.middle.dropArea.asMedia")}
          hint={translate("ulmera.middle.dropArea.asMediaHint")}
          onDrop={onDropMedia}
        />
      )}
      <DropZonePanel
        icon={<FileText />}
        label={translate("ulmera.middle.dropArea.asFile")}
        hint={translate("ulmera.middle.dropArea.asFileHint")}
        onDrop={onDropFiles}
      />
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
