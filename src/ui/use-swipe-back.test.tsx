// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { useRef } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { useSwipeBack } from "./use-swipe-back";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

function Panel({ isOpen, onBack }: { isOpen: boolean; onBack: () => void }) {
  const panelRef = useRef<HTMLElement>(null);
  useSwipeBack({ enabled: isOpen, panelRef, onBack });
  return <main ref={panelRef} />;
}

/**
 * The height stays at 400, so the vertical movement is 0 in every swipe here.
 */
const touchAt = (clientX: number) => ({ touches: [{ clientX, clientY: 400 }] });

/** A swipe that goes back, as soon as the finger is gone. */
function openAndSwipe() {
  const onBack = vi.fn();
  const { rerender } = render(<Panel isOpen onBack={onBack} />);
  const panel = screen.getByRole("main");
  // The test DOM does no layout, and with a width of 0 no touch would lie inside the panel, so no
  // gesture could start.
  panel.getBoundingClientRect = () => new DOMRect(0, 0, 390, 844);
  fireEvent.touchStart(panel, touchAt(60));
  // The finger ends 300 - 60 = 240 px from where it began, which is the shift expected below.
  for (const x of [90, 300]) fireEvent.touchMove(panel, touchAt(x));
  expect(panel.style.transform).toBe("translateX(240px)");
  fireEvent.touchEnd(panel, { touches: [] });
  return { panel, onBack, close: () => rerender(<Panel isOpen={false} onBack={onBack} />) };
}

test("a panel that Back closes while a swipe settles comes into view again", () => {
  const { panel, onBack, close } = openAndSwipe();
  close();
  // Well past the settle timer, which would have called `onBack` if closing hadn't cleared it.
  vi.advanceTimersByTime(1000);
  expect(onBack).not.toHaveBeenCalled();
  expect(panel.style.transform).toBe("");
});

test("a tap on a panel that is on its way doesn't hold it there", () => {
  const { panel, onBack } = openAndSwipe();
  // This touch never moves, so its axis stays undecided and neither the pending frame nor the
  // timer is stopped.
  fireEvent.touchStart(panel, touchAt(350));
  // Enough for the animation frame that sends the panel to its full width of 390, but too short
  // for the settle timer.
  vi.advanceTimersByTime(50);
  expect(panel.style.transform).toBe("translateX(390px)");
  fireEvent.touchEnd(panel, { touches: [] });
  vi.advanceTimersByTime(1000);
  expect(onBack).toHaveBeenCalledOnce();
});
