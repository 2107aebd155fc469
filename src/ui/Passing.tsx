import { PresenceContext, usePresence } from "motion/react";
import { type ComponentProps, type RefObject, useContext, useLayoutEffect, useRef } from "react";
import { leavePart } from "./overlays/focus-trail";
import { prefersStillness } from "./stillness";

/** How a part looks when it isn't there yet or any more; else it looks as it is styled. */
type Away = { opacity?: 0; transform?: string; width?: 0; height?: 0 };

type Props = Omit<ComponentProps<"div">, "ref"> & {
  as?: "div" | "section" | "aside" | "span";
  ref?: RefObject<HTMLDivElement | null>;
  /** Where it comes from. */
  from: Away;
  /** Where it goes, if not back. */
  to?: Away;
  ms: number;
  easing?: string;
};

/** Who has asked for less motion still sees things fade. */
const withoutMovement = ({ opacity }: Away): Away => (opacity === undefined ? {} : { opacity });

/**
 * A part that comes and goes inside of an `AnimatePresence`. The browser itself moves it: the first
 * screens needn't wait for all that a `motion` element brings.
 */
export function Passing({
  as = "div",
  ref,
  from,
  to = from,
  ms,
  easing = "ease-out",
  ...props
}: Props) {
  const own = useRef<HTMLDivElement>(null);
  const element = ref ?? own;
  const movement = useRef<Animation>(null);
  const [isPresent, remove] = usePresence();
  const wasPresent = useRef(useContext(PresenceContext)?.initial === false);
  useLayoutEffect(() => {
    const box = element.current;
    if (!box || wasPresent.current === isPresent) return;
    wasPresent.current = isPresent;
    if (isPresent) box.inert = false;
    else leavePart(box);
    const wanted = isPresent ? from : to;
    const away = prefersStillness() ? withoutMovement(wanted) : wanted;
    if (Object.keys(away).length === 0) {
      // A moment later, still before the page is painted: what is around it has to know first.
      if (!isPresent) queueMicrotask(remove);
      return;
    }
    const look = () => {
      const style = getComputedStyle(box);
      return Object.fromEntries(Object.keys(away).map((name) => [name, style[name as keyof Away]]));
    };
    // What turns round on its way goes on from there.
    const isOnItsWay = movement.current?.playState === "running";
    const now = isOnItsWay ? look() : undefined;
    movement.current?.cancel();
    const there = look();
    const begin = now ?? (isPresent ? away : there);
    movement.current = box.animate([begin, isPresent ? there : away], {
      duration: ms,
      easing,
      fill: isPresent ? "none" : "forwards",
    });
    movement.current.onfinish = () => remove?.();
  });
  const Element = as as "div";
  return <Element {...props} ref={element} />;
}
