import {
  type FocusEvent,
  type MouseEvent,
  type PointerEvent,
  useEffect,
  useRef,
  useState,
} from "react";

const hideAfterMs = 150;
/** A tap that brings controls up must not press one of them, which nobody could see. */
const blindTapMs = 350;

/**
 * Whether the controls of a call in full are wanted: while the pointer or the keyboard is with them.
 * A finger brings them and takes them away by a tap on the picture.
 */
export function useHoverFlag(areControlsHiding: boolean) {
  const [isOn, setOn] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isPointerThere = useRef(false);
  const cameAt = useRef(Number.NEGATIVE_INFINITY);
  useEffect(() => () => clearTimeout(timer.current), []);
  const come = () => {
    clearTimeout(timer.current);
    if (!isOn && areControlsHiding) cameAt.current = performance.now();
    setOn(true);
  };
  const go = () => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setOn(false), hideAfterMs);
  };
  return {
    isOn,
    /** For the controls. */
    props: {
      onPointerEnter: ({ pointerType }: PointerEvent) => {
        isPointerThere.current = pointerType !== "touch";
        come();
      },
      onPointerLeave: ({ pointerType }: PointerEvent) => {
        isPointerThere.current = false;
        if (pointerType !== "touch") go();
      },
      onFocus: come,
      onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => {
        // A press on a tile of the strip takes the focus out of the bar, and mustn't hide the strip.
        const isLeft = !currentTarget.contains(relatedTarget as Node | null);
        if (isLeft && !isPointerThere.current) go();
      },
      onClickCapture: (event: MouseEvent) => {
        const { pointerType } = event.nativeEvent as globalThis.PointerEvent;
        if (pointerType !== "touch" || performance.now() - cameAt.current > blindTapMs) return;
        event.preventDefault();
        event.stopPropagation();
      },
    },
    /** For the picture below them. */
    pictureProps: {
      onPointerUp: ({ pointerType }: PointerEvent) => {
        if (pointerType !== "touch") return;
        if (isOn) setOn(false);
        else come();
      },
    },
  };
}

export type HoverFlag = ReturnType<typeof useHoverFlag>;
