// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { Dialog, DialogContent } from "./Dialog";
import { goesOnHere, returnFocus } from "./focus-trail";

// The trail belongs to the module and outlives a test. Once the elements are off the page, their
// places count as gone and can't draw the focus in the next test.
afterEach(cleanup);

/**
 * With nothing focused this is the text of the whole body. Fields have no text, so tests that end
 * in one compare the element or its label.
 */
const focused = () => document.activeElement?.textContent;

/**
 * Two buttons in a row show which one inherits the focus: the first of the neighbouring row, not
 * the one that matches the button that went.
 */
function Page({ names = [], hasPanel = false }: { names?: string[]; hasPanel?: boolean }) {
  return (
    <main>
      <button type="button">open</button>
      <ul>
        {names.map((name) => (
          <li key={name}>
            <button type="button">{name}</button>
            <button type="button">delete {name}</button>
          </li>
        ))}
      </ul>
      {hasPanel && (
        <aside>
          <button type="button">close</button>
        </aside>
      )}
    </main>
  );
}

// Losing b hands the focus to the next row, c. Then c has no next row, so the previous one, a,
// takes it. After a there is no row on either side, and the trail leads back to "open", a frame
// and a timeout later; hence the waiting.
test("the focus of a row that goes stays in the list, and of the last one goes back", async () => {
  const { rerender } = render(<Page names={["a", "b", "c"]} />);
  screen.getByText("open").focus();
  screen.getByText("delete b").focus();
  rerender(<Page names={["a", "c"]} />);
  await vi.waitFor(() => expect(focused()).toBe("c"));
  rerender(<Page names={["a"]} />);
  await vi.waitFor(() => expect(focused()).toBe("a"));
  rerender(<Page />);
  await vi.waitFor(() => expect(focused()).toBe("open"));
});

// The element beside the panel is a list, not another `aside`, so it doesn't count as a
// neighbouring row and the trail decides.
test("a panel that goes gives the focus back to where it was", async () => {
  const { rerender } = render(<Page hasPanel />);
  screen.getByText("open").focus();
  screen.getByText("close").focus();
  rerender(<Page />);
  await vi.waitFor(() => expect(focused()).toBe("open"));
});

test("a button that is off while it works keeps its place", async () => {
  const page = (isBusy: boolean) => (
    <button type="button" disabled={isBusy}>
      tick
    </button>
  );
  const { rerender } = render(page(false));
  screen.getByText("tick").focus();
  rerender(page(true));
  // As browsers do.
  screen.getByText("tick").blur();
  // Lets the microtask of `focusout` run while the button is still off. If it were on again by
  // then, the blur would count as a choice to leave, and the focus wouldn't come back.
  await Promise.resolve();
  rerender(page(false));
  await vi.waitFor(() => expect(focused()).toBe("tick"));
});

// The paragraph stands where the input stood: after "show", with nothing behind it. Its button
// therefore inherits the focus, before the trail is asked, which would give "show".
test("the focus of a field that gives way to a button goes to that button", async () => {
  const adding = (isOpen: boolean) => (
    <article>
      <button type="button">show</button>
      {isOpen ? (
        <input aria-label="item" />
      ) : (
        <p>
          <button type="button">add</button>
        </p>
      )}
    </article>
  );
  const { rerender } = render(adding(true));
  screen.getByLabelText("item").focus();
  rerender(adding(false));
  await vi.waitFor(() => expect(focused()).toBe("add"));
});

test("a field that others take away from whoever writes in it gives the focus to no button", async () => {
  const writing = (canWrite: boolean) => (
    <article>
      {canWrite ? <textarea aria-label="message" /> : <button type="button">mute</button>}
    </article>
  );
  const { rerender } = render(writing(true));
  const field = screen.getByLabelText("message");
  field.focus();
  // The key makes this person someone who is writing. Without it "mute", which stands in the
  // field's old place, would take the focus as "add" does above, and the next space would press
  // it.
  fireEvent.keyDown(field, { key: "a" });
  rerender(writing(false));
  // Going back waits for a frame and then a timeout, so a check made sooner would pass before
  // anything could go wrong.
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 20)));
  expect(document.activeElement).toBe(document.body);
});

test("a phone's keyboard stays for whoever removes a field in it, and comes up for nobody else", async () => {
  // Every media query matches now, which makes the pointer a coarse one. Input fields then count
  // as something that brings the keyboard up.
  vi.spyOn(window, "matchMedia").mockReturnValue({ matches: true } as MediaQueryList);
  const fields = (names: string[]) =>
    names.map((name) => (
      <p key={name}>
        <input aria-label={name} />
        <button type="button">remove {name}</button>
      </p>
    ));
  const { rerender } = render(fields(["a", "b", "c"]));
  screen.getByText("remove a").focus();
  rerender(fields(["b", "c"]));
  // The input comes first in row b, but it is passed over because the focus was on a button.
  // Below, it was in a field, so the field of row c may take it.
  await vi.waitFor(() => expect(focused()).toBe("remove b"));
  screen.getByLabelText("b").focus();
  rerender(fields(["c"]));
  await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByLabelText("c")));
  vi.restoreAllMocks();
});

// In both rows the search field still exists at the end. In the second one the newest place
// outside the dialog is the link, which is gone by then, so the search is skipped as something the
// person had finished with, and "open" is next.
test.each([
  ["comes back to whom a dialog interrupted", false, "search"],
  ["is left to who went on from there to what is gone", true, "open"],
])("a search %s", (_, hasGoneOn, expected) => {
  const page = (hasNews: boolean) => (
    <>
      <button type="button">open</button>
      <input type="search" aria-label="search" />
      {hasNews && <a href="#there">News</a>}
      <div role="dialog">
        <button type="button">close</button>
      </div>
    </>
  );
  const { rerender } = render(page(true));
  screen.getByText("open").focus();
  screen.getByLabelText("search").focus();
  if (hasGoneOn) screen.getByText("News").focus();
  screen.getByText("close").focus();
  rerender(page(false));
  // Called by hand, as this dialog is a plain element that nothing closes.
  returnFocus(screen.getByRole("dialog"));
  const { activeElement } = document;
  expect(activeElement?.getAttribute("aria-label") ?? activeElement?.textContent).toBe(expected);
});

test("whoever clicks a row away while they write goes on writing, and by key among the rows", async () => {
  const files = (names: string[]) => (
    <div>
      {names.map((name) => (
        <p key={name}>
          <button type="button">remove {name}</button>
        </p>
      ))}
      <textarea aria-label="message" />
    </div>
  );
  const { rerender } = render(files(["a", "b", "c"]));
  const field = screen.getByLabelText("message");
  field.focus();
  // `focus()` alone doesn't tell a click from a key. The press is what lets the field before the
  // button win over the next row.
  fireEvent.pointerDown(screen.getByText("remove a"));
  screen.getByText("remove a").focus();
  rerender(files(["b", "c"]));
  await vi.waitFor(() => expect(document.activeElement).toBe(field));
  screen.getByText("remove b").focus();
  // Now the last act is a key, so the same loss leads to the neighbouring row, although the field
  // is again the place before.
  fireEvent.keyDown(screen.getByText("remove b"), { key: "Enter" });
  rerender(files(["c"]));
  await vi.waitFor(() => expect(focused()).toBe("remove c"));
});

// The key replaces the whole `main`. It held two controls, which is too many for its successor to
// count as standing in for it; with "sign in" alone, the button "home" would get the focus.
test("a page that follows another one has no focus of its own", async () => {
  const page = (name: string) => (
    <main key={name}>
      <button type="button">{name}</button>
      <button type="button">help</button>
    </main>
  );
  const { rerender } = render(page("sign in"));
  screen.getByText("sign in").focus();
  rerender(page("home"));
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(document.activeElement).toBe(document.body);
});

// When the inner dialog closes, the message is still on the page and in the trail, but out of
// reach behind the settings. The focus has to stop at the settings panel, and reaches the message
// only once that has closed too.
test("who closes a dialog over another one doesn't go on behind that one", async () => {
  const page = (isOpen: boolean, isAdding: boolean) => (
    <>
      <textarea aria-label="message" {...goesOnHere} />
      <Dialog open={isOpen}>
        <DialogContent aria-label="settings">
          {/* What opened the second dialog is gone by its end. */}
          {isAdding ? <button type="button">add</button> : <p>Full</p>}
          <Dialog open={isAdding}>
            <DialogContent aria-label="new event">
              <input aria-label="title" />
            </DialogContent>
          </Dialog>
        </DialogContent>
      </Dialog>
    </>
  );
  const { rerender } = render(page(false, false));
  screen.getByLabelText("message").focus();
  rerender(page(true, true));
  await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByLabelText("title")));
  rerender(page(true, false));
  await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByLabelText("settings")));
  rerender(page(false, false));
  await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByLabelText("message")));
});
