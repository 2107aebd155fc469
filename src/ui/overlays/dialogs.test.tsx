// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import type { Window as HappyWindow } from "happy-dom";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ConfirmProvider, useConfirm } from "./ConfirmProvider";
import { DialogFooter, DialogForm, DialogSubmit, DialogTitle } from "./DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "./ResponsiveDialog";

// A width of 390 is where each test starts. The table below sets its own width, and a row at 1280
// would leave the next test without a sheet or a page if this didn't run again.
beforeEach(() => {
  (window as unknown as HappyWindow).happyDOM.setViewport({ width: 390 });
});
afterEach(cleanup);

/**
 * Carries the function out of the render, so that a test can ask without a button to press.
 */
let confirm: ReturnType<typeof useConfirm> | undefined;

function Asker() {
  confirm = useConfirm();
  return null;
}

test("a new question answers the one before with no", async () => {
  render(
    <ConfirmProvider>
      <Asker />
    </ConfirmProvider>,
  );
  // The promises come back inside an array, which `act` doesn't wait for. Returned bare, an open
  // question would hold it up for good.
  const answers = await act(async () => [confirm?.({ title: "One" }), confirm?.({ title: "Two" })]);
  expect(await answers[0]).toBe(false);
  fireEvent.click(screen.getByText("Confirm"));
  expect(await answers[1]).toBe(true);
  expect(() => render(<Asker />)).toThrow("useConfirm must be used within ConfirmProvider");
});

// The number is how often `pushState` may run. The props are spread after the default handler, so
// `onOpenChange: undefined` really takes it away.
test.each([
  ["sheet with a way to close", {}, 1],
  ["sheet without one", { onOpenChange: undefined }, 0],
  ["sheet with an address of its own", { hasAddress: true }, 0],
  ["dialog in a wide window", {}, 1],
])("a %s has steps in the history: %j, %i", async (form, props, entries) => {
  // The row's name picks the width: whatever doesn't begin with "sheet" gets 1280.
  const width = form.startsWith("sheet") ? 390 : 1280;
  (window as unknown as HappyWindow).happyDOM.setViewport({ width });
  const push = vi.spyOn(window.history, "pushState");
  render(
    <ResponsiveDialog open onOpenChange={() => {}} {...props}>
      <ResponsiveDialogContent>
        <DialogTitle>Folder</DialogTitle>
      </ResponsiveDialogContent>
    </ResponsiveDialog>,
  );
  // Its entry comes after whatever else this turn does to the history.
  await new Promise((resolve) => setTimeout(resolve));
  expect(push).toHaveBeenCalledTimes(entries);
  // `in` asks for the key, not its value: the row with `undefined` expects no button, the one with
  // an address still expects one.
  expect(screen.queryAllByRole("button", { name: "Close" })).toHaveLength(
    "onOpenChange" in props ? 0 : 1,
  );
  push.mockRestore();
});

test.each([
  ["moves into the header of a page", {}, "Save"],
  ["gives way to the page's own action", { pageAction: <b>Mine</b> }, undefined],
])("the submit button %s", (_, props, expected) => {
  const submit = vi.fn((event) => event.preventDefault());
  render(
    <ResponsiveDialog open onOpenChange={() => {}}>
      <ResponsiveDialogContent fullscreen {...props}>
        <DialogTitle>Event</DialogTitle>
        <DialogForm onSubmit={submit}>
          <DialogFooter>
            <DialogSubmit pageChildren="Save">Save event</DialogSubmit>
          </DialogFooter>
        </DialogForm>
      </ResponsiveDialogContent>
    </ResponsiveDialog>,
  );
  const button = document.querySelector<HTMLButtonElement>("[type='submit']");
  expect(button?.textContent).toBe(expected);
  // The button has to submit the form from the header, where it stands outside of the form's
  // element.
  button?.click();
  expect(submit).toHaveBeenCalledTimes(expected ? 1 : 0);
});
