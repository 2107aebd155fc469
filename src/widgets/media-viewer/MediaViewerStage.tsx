import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { motion } from "motion/react";
import type { ComponentProps, CSSProperties, MouseEvent } from "react";
import { useMediaUrl } from "@/client/files/use-media-url";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { useOriginalMediaUrl } from "../media/original-url";
import { MIN_ZOOM, type PictureView } from "./zoom";

const spring = { type: "spring", stiffness: 300, damping: 30 } as const;

type DragProps = Pick<
  ComponentProps<"div">,
  "onPointerDown" | "onPointerMove" | "onPointerUp" | "onPointerCancel"
>;
type Props = { media: MediaFile; view: PictureView } & DragProps;

/** What a file is to the viewer, also when it was sent as a document. */
export function viewerKind({ video, image, mime }: MediaFile): "video" | "image" | null {
  if (video || mime.startsWith("video/")) return "video";
  return image || mime.startsWith("image/") ? "image" : null;
}

/** One photo or video, which comes up as it is turned to. */
export function MediaViewerStage({ media, view, ...drag }: Props) {
  const kind = viewerKind(media);
  const url = useStageUrl(media, kind);
  return (
    <motion.div
      initial={{ scale: 0.95, opacity: 0 }}
      animate={{ scale: 1, opacity: 1 }}
      transition={spring}
      className="grid place-items-center"
    >
      {url ? <Medium {...{ media, kind, url, view }} {...drag} /> : <Waiting />}
    </motion.div>
  );
}

/** Undefined until there is something to show. */
function useStageUrl({ id }: MediaFile, kind: ReturnType<typeof viewerKind>): string | undefined {
  const fileId = uuidToString(id);
  const videoUrl = useOriginalMediaUrl(fileId, kind === "video");
  const originalUrl = useMediaUrl(kind === "image" ? fileId : null, { kind: "original" });
  const previewUrl = useMediaUrl(kind === "video" ? null : fileId);
  return (kind === "video" ? videoUrl : (originalUrl ?? previewUrl)) ?? undefined;
}

const Waiting = () => (
  <div className="size-96 max-w-[90vw] animate-pulse rounded-2xl bg-overlay-foreground/10" />
);

type MediumProps = Props & { kind: ReturnType<typeof viewerKind>; url: string };

/** A press beside the picture closes the viewer, one on it doesn't. */
const keepOpen = (event: MouseEvent) => event.stopPropagation();

const fitted = "max-h-[90vh] max-w-full sm:max-w-[90vw]";

function Medium({ media, kind, url, view, ...drag }: MediumProps) {
  if (kind === null) return <Unsupported />;
  if (kind === "video") {
    return (
      // biome-ignore lint/a11y/useMediaCaption: nobody writes captions for what people send
      <video onClick={keepOpen} src={url} controls autoPlay playsInline className={fitted} />
    );
  }
  const { zoom, pan } = view;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps presses from closing the viewer
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard has the buttons
    <div
      onClick={keepOpen}
      {...drag}
      style={{ transform: `translate(${pan.x}px, ${pan.y}px)` }}
      className={cn("touch-none", zoom > MIN_ZOOM && "cursor-grab active:cursor-grabbing")}
    >
      <motion.img
        src={url}
        alt={media.fileName}
        draggable={false}
        animate={{ scale: zoom }}
        transition={spring}
        style={originalSize(media)}
        className={cn("select-none object-contain shadow-[0_24px_80px_rgb(0_0_0/0.5)]", fitted)}
      />
    </div>
  );
}

/** The preview takes the room of the original that follows it. */
function originalSize({ image }: MediaFile): CSSProperties {
  if (!image?.width || !image.height) return {};
  return { width: image.width, aspectRatio: `${image.width} / ${image.height}`, height: "auto" };
}

function Unsupported() {
  const translate = useTranslate();
  return (
    <div className="grid max-w-80 gap-1 rounded-2xl bg-overlay-foreground/10 px-6 py-5 text-center">
      <b className="font-semibold">{translate("ulmera.middle.media.unavailableTitle")}</b>
      <p className="text-sm opacity-75">{translate("ulmera.middle.media.unsupportedPreview")}</p>
    </div>
  );
}
