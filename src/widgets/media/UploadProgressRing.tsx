import { X } from "lucide-react";
import { cn } from "@/ui/cn";
import { Spinner } from "@/ui/controls/Spinner";
import { focusRing } from "@/ui/controls/styles";

const UPLOAD_RING_RADIUS = 18;
const circumference = 2 * Math.PI * UPLOAD_RING_RADIUS;

/** How far something is, as a ring that grows from the top. As large as what it stands in. */
export function TransferRing({ progress }: { progress: number }) {
  const circle = { cx: 22, cy: 22, r: UPLOAD_RING_RADIUS, strokeWidth: 3 };
  return (
    <svg
      viewBox="0 0 44 44"
      aria-hidden="true"
      className="absolute inset-0 size-full -rotate-90 fill-none stroke-current"
    >
      <circle {...circle} className="opacity-25" />
      <circle
        {...circle}
        strokeLinecap="round"
        strokeDasharray={circumference}
        strokeDashoffset={circumference * (1 - Math.min(progress, 1))}
        className="transition-[stroke-dashoffset] duration-200"
      />
    </svg>
  );
}

type Props = {
  /** From 0 to 1. */
  progress: number;
  onCancel?: () => void;
  /** Fills its parent, without a ground of its own. */
  bare?: boolean;
};

/** A file on its way to the service, and the way to stop it. */
export function UploadProgressRing({ progress, onCancel, bare = false }: Props) {
  return (
    <button
      type="button"
      aria-label="cancel upload"
      disabled={!onCancel}
      onClick={(event) => {
        event.stopPropagation();
        onCancel?.();
      }}
      className={cn(
        "relative grid place-items-center rounded-full [&>svg:last-child]:size-5",
        bare ? "size-full" : "size-12 bg-overlay/50 text-overlay-foreground",
        focusRing,
      )}
    >
      {progress > 0 && <TransferRing progress={progress} />}
      {onCancel ? <X aria-hidden="true" /> : progress === 0 && <Spinner />}
    </button>
  );
}
