import type { ReactNode } from "react";
import { type Frame, type Transform, tiltCoverScale, type View } from "./geometry";

type Props = {
  image: HTMLImageElement;
  transform: Transform;
  frame: Frame;
  view: View;
  /** Lies on the turned and tilted picture, in its working size. */
  children?: ReactNode;
};

/**
 * The picture as it lies under the frame. The browser turns and enlarges it while drawing: a canvas
 * of a photo's full size at every step of the tilt would exhaust a phone.
 */
export function TransformedPicture({ image, transform, frame, view, children }: Props) {
  const { quarterTurns, tilt, flipH } = transform;
  const cover = tiltCoverScale(frame.bounds.width, frame.bounds.height, tilt);
  return (
    <div
      className="absolute inset-0 overflow-hidden"
      style={{ transform: `translate(${view.pan.x}px, ${view.pan.y}px) scale(${view.zoom})` }}
    >
      <img
        src={image.src}
        alt=""
        draggable={false}
        className="absolute top-1/2 left-1/2 max-w-none select-none"
        style={{
          width: image.naturalWidth * frame.scale,
          height: image.naturalHeight * frame.scale,
          transform: `translate(-50%, -50%) rotate(${tilt + quarterTurns * 90}deg) scale(${flipH ? -cover : cover}, ${cover})`,
        }}
      />
      {children}
    </div>
  );
}
