// @vitest-environment happy-dom
import { act, render, screen } from "@testing-library/react";
import { AnimatePresence } from "motion/react";
import { afterEach, expect, test, vi } from "vitest";
import { Passing } from "./Passing";

afterEach(() => vi.restoreAllMocks());

/**
 * `AnimatePresence` keeps a child that is no longer rendered until the child says that it has
 * left; `initial={false}` spares it the entrance on the first render.
 */
const Strip = ({ open }: { open: boolean }) => (
  <AnimatePresence initial={false}>
    {open && (
      <Passing from={{ opacity: 0, transform: "translateY(8px)" }} ms={100}>
        Strip
      </Passing>
    )}
  </AnimatePresence>
);

/**
 * Unlike `Strip`, it has no opacity in `from`: movement is all there is to leave out.
 */
const Panel = ({ open }: { open: boolean }) => (
  <AnimatePresence initial={false}>
    {open && (
      <Passing from={{ transform: "translateX(100%)" }} ms={100}>
        Panel
      </Passing>
    )}
  </AnimatePresence>
);

test("a part leaves when it has moved away, and stays if it is wanted again on its way", () => {
  // In order of their start: 0 leaves, 1 comes back, 2 leaves for good.
  const movements: Animation[] = [];
  vi.spyOn(Element.prototype, "animate").mockImplementation(() => {
    const movement = { playState: "running", cancel: vi.fn(), onfinish: null };
    movements.push(movement as unknown as Animation);
    return movement as unknown as Animation;
  });
  // Nothing moves by itself here: a movement ends when the test calls the `onfinish` that the
  // component has set on it.
  const arrive = (at: number) => act(() => movements[at]?.onfinish?.({} as AnimationPlaybackEvent));
  const { rerender } = render(<Strip open />);
  expect(movements).toHaveLength(0); // It was there from the beginning.

  rerender(<Strip open={false} />);
  rerender(<Strip open />);
  expect(movements[0]?.cancel).toHaveBeenCalled();
  // The end of the way back must not be taken for the end of leaving.
  arrive(1);
  expect(screen.getByText("Strip")).toBeTruthy();

  rerender(<Strip open={false} />);
  expect(screen.getByText("Strip")).toBeTruthy();
  arrive(2);
  expect(screen.queryByText("Strip")).toBeNull();
});

test("a part that only moves is there and gone at once for whoever asked for less motion", async () => {
  // Answers yes to whatever query is asked, so also to the one for reduced motion.
  vi.spyOn(window, "matchMedia").mockReturnValue({ matches: true } as MediaQueryList);
  const animate = vi.spyOn(Element.prototype, "animate");
  const { rerender } = render(<Panel open={false} />);
  rerender(<Panel open />);
  expect(screen.getByText("Panel")).toBeTruthy();
  // Awaited, so that work put off to a microtask is done before the next look.
  await act(async () => rerender(<Panel open={false} />));
  expect(screen.queryByText("Panel")).toBeNull();
  expect(animate).not.toHaveBeenCalled();
});
