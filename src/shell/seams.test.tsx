// @vitest-environment happy-dom
import { act, cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { createRequest, useTaken } from "./requests/request";
import { Slot, SlotPlace } from "./slots/slot";

afterEach(cleanup);

test("a slot draws what fills it, and nothing else", () => {
  const place = new SlotPlace<{ name: string }>();
  const { container } = render(<Slot of={place} name="Anna" />);
  expect(container.textContent).toBe("");
  const empty = place.fill(({ name }) => <p>Hi {name}</p>);
  // `act` lets React draw the store's change before the next line looks. `void` keeps the function
  // that `fill` gives from becoming the callback's result.
  act(() => void place.fill(({ name }) => <p>Hello {name}</p>));
  // Who was there before doesn't take the next one away.
  act(() => empty());
  expect(container.textContent).toBe("Hello Anna");
});

const call = createRequest<string>();

function CallButton() {
  const ask = useTaken(call);
  return ask && <button type="button" onClick={() => ask("Anna")} />;
}

test("a button is there while somebody takes its request", () => {
  render(<CallButton />);
  expect(screen.queryByRole("button")).toBeNull();
  const taker = vi.fn();
  // `act` doesn't hand on what its callback returns, so `stop` is declared out here and set
  // inside.
  let stop = () => {};
  act(() => {
    stop = call.take(taker);
  });
  screen.getByRole("button").click();
  expect(taker).toHaveBeenCalledWith("Anna");
  // Once the taker is gone `ask` has to be falsy again, or the button would stay without anybody
  // to answer it.
  act(() => stop());
  expect(screen.queryByRole("button")).toBeNull();
});
