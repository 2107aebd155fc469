import type { ReactNode } from "react";
import { cn } from "@/ui/cn";
import { TransformedPicture } from "./TransformedPicture";
import type { Cropping } from "./use-cropping";

type Props = {
  image: HTMLImageElement | null;
  cropping: Cropping;
  /** What is done here. */
  title: string;
  /** The mouse and single fingers move the picture. */
  isMovable: boolean;
  /** Lies on the picture and moves with it. */
  layer?: ReactNode;
  /** The frame, which stays where it is. */
  children: ReactNode;
};

/** The room between the bars of an editor, with the picture fitted into it. */
export function PictureStage({ image, cropping, title, isMovable, layer, children }: Props) {
  const { transform, bounds, stage } = cropping;
  const { onKeyDown, ...pointerHandlers } = stage.handlers;
  return (
    <div className="relative min-h-0 flex-1 overflow-hidden bg-overlay/35">
      <div
        ref={stage.stageRef}
        role="application"
        aria-label={title}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: arrows, + and - move the picture
        tabIndex={0}
        // Room for the corners of the frame.
        className={cn(
          "absolute inset-3 grid touch-none place-items-center shadow-none! after:pointer-events-none after:absolute after:-inset-3 focus-visible:after:inset-ring-3 focus-visible:after:inset-ring-ring",
          isMovable && "cursor-move",
        )}
        onKeyDown={onKeyDown}
        {...(isMovable && pointerHandlers)}
      >
        {image && (
          <div
            className="absolute"
            style={{
              width: bounds.width * stage.frame.scale,
              height: bounds.height * stage.frame.scale,
            }}
          >
            <TransformedPicture
              image={image}
              transform={transform}
              frame={stage.frame}
              view={stage.view}
            >
              {layer}
            </TransformedPicture>
            {children}
          </div>
        )}
      </div>
    </div>
  );
}
