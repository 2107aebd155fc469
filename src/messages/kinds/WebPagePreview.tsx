/*
 * Draws a card for the page that a message links to, with its site, title, description and
 * picture, all inside one anchor. The file's row gives the picture its proportions and its
 * placeholder, while the address of the full picture comes from `useMediaUrl`. That address
 * decides whether there is a picture at all, and the type of the page whether it is large.
 */
import type { MediaFile, WebPage } from "@proto/ulmera/v1/domain/media_pb";
import { ulmera } from "@/client/current-client";
import { useMediaUrl } from "@/client/files/use-media-url";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import type { MessageContentProps } from "@/shell/slots/message-bubble";
import { inlineThumbnailUrl } from "@/text/quote-preview";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { MediaPicture } from "@/widgets/media/MediaPicture";
import { safeHref } from "@/widgets/message-text/links";

type Props = Pick<MessageContentProps, "row"> & { page: WebPage };

/** What the page that a message links to is about. */
export function WebPagePreview({ page }: Props) {
  // An empty `url` leaves the anchor without `href`, so it can't be followed. The heading goes
  // from `siteName` to `displayUrl` to `url`, with `||` so that empty strings are passed over too.
  const { url, displayUrl, siteName, title, description, type } = page;
  const photoId = uuidToString(page.photoFileId);
  // The row can be undefined, which `ratioOf` allows for.
  const photo = useRow(ulmera().stores.files, photoId);
  // Only null means that there is no picture; any other value, even undefined, keeps its place.
  const photoUrl = useMediaUrl(photoId);
  // Until its address is known the picture has its place already.
  const hasPicture = photoUrl !== null;
  // A large picture goes below the text at full width; otherwise it is a small square beside it.
  const isLarge = hasPicture && (type === "photo" || type === "video");
  return (
    <a
      href={url ? safeHref(url) : undefined}
      target="_blank"
      rel="noopener noreferrer"
      className={cn(
        "relative mt-1.5 flex max-w-full gap-3 overflow-hidden rounded-sm bg-primary-text/8 py-1.75 pr-2 pl-3",
        "before:absolute before:inset-y-0 before:left-0 before:w-0.75 before:bg-primary-text",
        "transition-colors hover:bg-primary-text/12",
        // It makes a bubble of few words wider, and fills one of many.
        isLarge && "flex-col gap-1.75 after:-mt-1.75 after:w-88 after:max-w-full",
        focusRing,
      )}
    >
      <span className="block min-w-0 flex-1">
        <span className="block truncate font-semibold text-primary-text text-xs">
          {siteName || displayUrl || url}
        </span>
        {title && <b className="block truncate font-semibold">{title}</b>}
        {description && (
          <span className="wrap-anywhere mt-px line-clamp-3 text-[0.8125rem] leading-4.5 opacity-85">
            {description}
          </span>
        )}
      </span>
      {hasPicture && (
        <span
          style={isLarge ? { aspectRatio: ratioOf(photo) } : undefined}
          className={cn(
            "relative overflow-hidden",
            isLarge ? "max-h-72 w-full rounded-[4px]" : "mt-0.5 size-12 shrink-0 rounded-sm",
          )}
        >
          <MediaPicture url={photoUrl} placeholder={inlineThumbnailUrl(photo)} />
        </span>
      )}
    </a>
  );
}

/**
 * Width over height: 800 by 600 gives about 1.33. Without a row, or with a side of 0, it is 16:9,
 * so nothing is divided by zero.
 */
const ratioOf = (photo: MediaFile | undefined) =>
  photo?.image?.width && photo.image.height ? photo.image.width / photo.image.height : 16 / 9;
