import { formatBytes } from "@/text/file-texts";
import type { Upload } from "@/widgets/media/media-item";
import { UploadProgressRing } from "@/widgets/media/UploadProgressRing";
import { FileRow, fileRowStyles } from "./FileRow";

/** A document on its way to the service. */
export const PendingUploadView = ({ pending, onCancel }: Upload) => (
  <div className={fileRowStyles}>
    <FileRow
      icon={
        <span className="size-12 shrink-0">
          <UploadProgressRing progress={pending.progress} onCancel={onCancel} bare />
        </span>
      }
      title={pending.name}
      detail={formatBytes(pending.size)}
    />
  </div>
);
