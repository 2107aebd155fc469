// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { TableStore } from "@/lib/store/table-store";
import { ListMenu } from "./ListMenu";

afterEach(cleanup);

// The row's element stays in the page throughout; only its entry in the store goes and returns.
// The menu therefore has to follow what `menuOf` reads, without a new render from outside.
test("a menu closes with its row, and doesn't come back with it", async () => {
  const titles = new TableStore([["a", "Hikes"]]);
  const menuOf = (key: string) => {
    const title = titles.get(key);
    return title
      ? { title, items: [{ kind: "action", label: "Pin", onSelect() {} } as const] }
      : null;
  };
  render(
    <ListMenu menuOf={menuOf}>
      <p data-left-peer-key="a">Hikes</p>
    </ListMenu>,
  );
  fireEvent.contextMenu(screen.getByText("Hikes"));
  expect(await screen.findByRole("menuitem", { name: "Pin" })).toBeTruthy();
  titles.delKey("a");
  await waitFor(() => expect(screen.queryByRole("menu")).toBeNull());
  titles.setKey("a", "Hikes");
  // A menu that came back might need a moment to appear. `waitFor` would be content with its
  // absence at once, so the test lets some time pass before it looks.
  await new Promise((resolve) => setTimeout(resolve, 10));
  expect(screen.queryByRole("menu")).toBeNull();
});
