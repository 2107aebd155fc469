import type { NewsPost } from "@proto/ulmera/v1/domain/news_pb";
import { Newspaper } from "lucide-react";
import { useMediaUrl } from "@/client/files/use-media-url";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { usePicture } from "@/ui/use-picture";

type Props = {
  post: NewsPost;
  /** The picture as it was uploaded; until it is there the small one stands in. */
  isOriginal?: boolean;
  className?: string;
};

/** The picture of a post. It says nothing that the title doesn't. */
export function NewsCover({ post, isOriginal = false, className }: Props) {
  const fileId = uuidToString(post.coverFileId);
  const preview = useMediaUrl(fileId);
  const original = useMediaUrl(isOriginal ? fileId : null, { kind: "original" });
  const url = original ?? preview;
  const { image } = usePicture(url);
  if (fileId === null || url === null) return <NewsCoverPlaceholder className={className} />;
  return (
    <span className={cn("relative block overflow-hidden bg-tint-hover", className)}>
      {url && <img src={url} alt="" draggable={false} {...image} />}
    </span>
  );
}

export const NewsCoverPlaceholder = ({ className }: { className?: string }) => (
  <span
    className={cn(
      "grid place-items-center bg-primary-soft text-primary-soft-foreground",
      className,
    )}
  >
    <Newspaper aria-hidden="true" className="size-5" />
  </span>
);
