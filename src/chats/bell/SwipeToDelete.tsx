/*
 * Lets a row be dragged to the left over a delete area that grows by the same distance. One motion
 * value holds the position for both, so dragging needs no render. On release the distance and
 * speed decide between deleting, resting open and resting closed. A click in the capture phase is
 * checked against the drag flag and the open state before the row's content can see it.
 */
import { Trash2 } from "lucide-react";
import {
  animate,
  type MotionValue,
  motion,
  type PanInfo,
  useMotionValue,
  useReducedMotion,
  useTransform,
} from "motion/react";
import { type MouseEvent, type ReactNode, useRef, useState } from "react";
import { rowActionPx, swipeReleaseAction } from "@/ui/swipe";

type Props = {
  enabled: boolean;
  /** What the button says that lies below. */
  label: string;
  /** Whether the row is gone now. */
  onDelete: () => Promise<boolean>;
  children: ReactNode;
};

/** A row that a finger can push to the left: a little shows a button, far enough deletes it. */
export function SwipeToDelete({ enabled, ...props }: Props) {
  // Switching enabled swaps the tree around the children, so React mounts them anew and their
  // state is lost.
  return enabled ? <Swipeable {...props} /> : props.children;
}

function Swipeable({ label, onDelete, children }: Omit<Props, "enabled">) {
  const row = useRef<HTMLDivElement>(null);
  // Runs from 0 at rest down to minus the row's width; it never gets positive.
  const x = useMotionValue(0);
  const [isOpen, setOpen] = useState(false);
  // A ref, as only event handlers read it and a change needs no render.
  const isDragged = useRef(false);
  const duration = useReducedMotion() ? 0 : 0.2;
  // Measured at each call, since the row may have been resized.
  const width = () => row.current?.offsetWidth ?? 0;
  const moveTo = (left: number) => animate(x, left, { duration, ease: "easeOut" });

  const rest = (open: boolean) => {
    setOpen(open);
    void moveTo(open ? -rowActionPx : 0);
  };
  const remove = async () => {
    setOpen(false);
    // The row slides out fully before onDelete is called.
    await moveTo(-width());
    // onDelete has to report a failure as false, for that is what brings the row back.
    if (!(await onDelete())) rest(false);
  };
  const release = (_: unknown, { velocity }: PanInfo) => {
    // Signs are turned so that left counts as positive, and pixels per second become pixels per
    // millisecond: a velocity of -500 is passed as 0.5.
    const action = swipeReleaseAction(-x.get(), -velocity.x / 1000, width());
    if (action === "delete") void remove();
    else rest(action === "open");
  };
  /** The click that ends a push isn't meant for the row, nor one beside the open button. */
  const swallow = (event: MouseEvent) => {
    // A plain click on a closed row goes through to its content.
    if (!isOpen && !isDragged.current) return;
    event.preventDefault();
    event.stopPropagation();
    // After a drag, release has already chosen the resting place; only a plain click on an open
    // row closes it.
    if (isOpen && !isDragged.current) rest(false);
    isDragged.current = false;
  };
  return (
    <div ref={row} className="relative overflow-hidden rounded-xl">
      <DeleteArea x={x} label={label} isOpen={isOpen} onClick={() => void remove()} />
      <motion.div
        drag="x"
        dragDirectionLock
        dragConstraints={{ left: -width() || -10_000, right: 0 }}
        dragElastic={0}
        dragMomentum={false}
        style={{ x }}
        onPointerDownCapture={() => {
          isDragged.current = false;
        }}
        onDragStart={() => {
          isDragged.current = true;
        }}
        onDragEnd={release}
        onClickCapture={swallow}
        className="relative bg-(--on)"
      >
        {children}
      </motion.div>
    </div>
  );
}

type DeleteAreaProps = {
  x: MotionValue<number>;
  label: string;
  isOpen: boolean;
  onClick: () => void;
};

/**
 * The area is as wide as the row has moved: x at -30 gives 30 pixels. The button keeps its full
 * width and is out of the tab order until the row is open.
 */
const DeleteArea = ({ x, label, isOpen, onClick }: DeleteAreaProps) => (
  <motion.div
    style={{ width: useTransform(x, (left) => -left) }}
    className="absolute inset-y-0 right-0 flex justify-end bg-destructive text-destructive-foreground"
  >
    <button
      type="button"
      aria-label={label}
      aria-hidden={!isOpen}
      tabIndex={isOpen ? 0 : -1}
      onClick={onClick}
      style={{ width: rowActionPx }}
      className="grid shrink-0 place-items-center"
    >
      <Trash2 aria-hidden="true" className="size-5" />
    </button>
  </motion.div>
);
