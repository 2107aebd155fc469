// @vitest-environment happy-dom
import { cleanup, render, screen } from "@testing-library/react";
import { useRef } from "react";
import { afterEach, expect, test } from "vitest";
import { usePassFocusOn } from "./use-pass-focus-on";

afterEach(cleanup);

function Row({ name }: { name: string }) {
  const row = useRef<HTMLLIElement>(null);
  usePassFocusOn(row);
  return (
    <li ref={row} data-slot="row">
      <button type="button">{name}</button>
    </li>
  );
}
/**
 * Keyed by name, so that dropping a name unmounts just that row and the others keep their
 * elements.
 */
const List = ({ names }: { names: string[] }) =>
  names.map((name) => <Row key={name} name={name} />);

test("the focus of a row that goes stays in the list", async () => {
  const { rerender } = render(<List names={["a", "b", "c"]} />);
  // The hook moves the focus in a timer. This one is set after it, so the focus has moved by the
  // time it is read.
  const focused = async (names: string[]) => {
    rerender(<List names={names} />);
    await new Promise((resolve) => setTimeout(resolve));
    return document.activeElement?.textContent;
  };
  // When b goes, the row after it takes the focus; when c goes as the last one, the row before it
  // does.
  screen.getByText("b").focus();
  expect(await focused(["a", "c"])).toBe("c");
  expect(await focused(["a"])).toBe("a");
});
