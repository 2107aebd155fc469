// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import type { Window as HappyWindow } from "happy-dom";
import type { ReactNode } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ActionMenu } from "./ActionMenu";
import type { ActionMenuItem } from "./action-menu-items";
import {
  ContextMenu,
  ContextMenuCheckboxItem,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuTrigger,
} from "./ContextMenu";
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from "./DropdownMenu";

// Every test starts in a window 390 px wide, where the menus are expected to open as sheets.
// Timers are fake so that a hold of 450 or 500 ms can be measured to the millisecond.
beforeEach(() => {
  vi.useFakeTimers();
  (window as unknown as HappyWindow).happyDOM.setViewport({ width: 390 });
});
// Unmounting comes first: `useHold` clears its timer on unmount, and that must reach the fake
// clock that set it.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * `act` lets React render what the timers' callbacks have set before the next line looks at the
 * page.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms));
/**
 * Without a dialog this is false as well: `undefined` is not "open". So is a dialog that is still
 * in the page but has another state.
 */
const isSheetOpen = () => screen.queryByRole("dialog")?.dataset.state === "open";

/**
 * Matches text only within a button or a link, so the same words in a caption don't count.
 * `getByText` throws when nothing or more than one element fits.
 */
function press(text: string) {
  const target = screen.getByText(text, { selector: "button, button *, a" });
  fireEvent.pointerDown(target);
  fireEvent.click(target);
}

/** Presses one row and tells which calls came, in their order, and whether the sheet stayed. */
function choose(name: string, rows: (note: (call: string) => void) => ReactNode) {
  // Collects the calls of the menu and of its rows in one list, which is what makes their order
  // comparable.
  const calls: string[] = [];
  const note = (call: string) => calls.push(call);
  render(
    <DropdownMenu onOpenChange={(open) => note(open ? "open" : "close")}>
      <DropdownMenuTrigger>Sort</DropdownMenuTrigger>
      <DropdownMenuContent>{rows(note)}</DropdownMenuContent>
    </DropdownMenu>,
  );
  press("Sort");
  press(name);
  // Drops the "open" that pressing the trigger has noted: "open", "click", "select", "close"
  // becomes "click", "select", "close". An empty list means that the row did nothing and the sheet
  // stayed.
  return calls.slice(1);
}

// The rows stand on both sides of each limit in `useLongPress`. The timer fires at exactly 500 ms,
// and only a distance greater than 10 px cancels it: 10 still passes, 11 doesn't.
test.each([
  ["500 ms open it", { ms: 500 }, true],
  ["499 ms don't", { ms: 499 }, false],
  ["10 px of movement are allowed", { ms: 500, x: 10 }, true],
  ["11 px aren't", { ms: 500, x: 11 }, false],
  ["a mouse button never does", { ms: 500, pointerType: "mouse" }, false],
] as const)("long press of a context menu: %s", (_, { ms, ...press }, expected) => {
  render(
    <ContextMenu>
      <ContextMenuTrigger>
        <button type="button">Chat</button>
      </ContextMenuTrigger>
      <ContextMenuContent>
        <ContextMenuItem>Pin</ContextMenuItem>
        <ContextMenuCheckboxItem checked>Quiet</ContextMenuCheckboxItem>
      </ContextMenuContent>
    </ContextMenu>,
  );
  // Values of the table row replace these defaults. A row with only `ms` is a touch that moves by
  // 0 px, which must not end the hold.
  const { x, pointerType } = { x: 0, pointerType: "touch", ...press };
  fireEvent.pointerDown(screen.getByText("Chat"), { pointerType, clientX: 0, clientY: 0 });
  fireEvent.pointerMove(screen.getByText("Chat"), { pointerType, clientX: x, clientY: 0 });
  wait(ms);
  expect(isSheetOpen()).toBe(expected);
});

test("what a context menu belongs to stays the same when the phone is turned", () => {
  render(
    <ContextMenu>
      <ContextMenuTrigger>
        <button type="button">Chat</button>
      </ContextMenuTrigger>
    </ContextMenu>,
  );
  const chat = screen.getByText("Chat");
  act(() => (window as unknown as HappyWindow).happyDOM.setViewport({ width: 844 }));
  // `toBe` compares the element itself. A trigger that was mounted anew at 844 px would show the
  // same text but be another node, and what it held would be lost.
  expect(screen.getByText("Chat")).toBe(chat);
  fireEvent.contextMenu(chat);
  expect(isSheetOpen()).toBe(false);
});

test("an action menu opens after 450 ms, and any movement ends the wait", () => {
  const items = [{ kind: "action", label: "Pin", onSelect: () => {} }] as const;
  render(<ActionMenu mode="context" items={items} trigger={<span>Chat</span>} />);
  const chat = screen.getByText("Chat");
  fireEvent.touchStart(chat);
  fireEvent.touchMove(chat);
  // Far beyond 450 ms: a timer that the movement had not cancelled would have fired by now. The
  // touch event carries no distance, since `useStillTouch` cancels at any move.
  wait(1000);
  expect(isSheetOpen()).toBe(false);
  fireEvent.touchStart(chat);
  wait(450);
  expect(isSheetOpen()).toBe(true);
  // Without a title the sheet is named by its first row that has a label.
  expect(screen.getByRole("dialog", { name: "Pin" })).toBeTruthy();
});

test("one line sets a section of a sheet off on either side, asked for or not", () => {
  const pin = { kind: "action", label: "Pin", onSelect: () => {} } as const;
  const mute = { kind: "group", label: "Mute", items: [{ ...pin, label: "For an hour" }] } as const;
  // Renders a menu, counts its lines and removes it again, so the second call doesn't find two
  // buttons named "More".
  const linesOf = (items: readonly ActionMenuItem[]) => {
    render(
      <ActionMenu mode="dropdown" items={items} trigger={<button type="button">More</button>} />,
    );
    press("More");
    const lines = screen.getAllByRole("separator").length;
    cleanup();
    return lines;
  };
  // No separator is written here: both lines come from the edges of the group.
  expect(linesOf([pin, mute, pin])).toBe(2);
  // The written separators fall on the same two edges. Were they added to the group's own lines,
  // the count would be 4.
  expect(linesOf([pin, { kind: "separator" }, mute, { kind: "separator" }, pin])).toBe(2);
});

test("a row of a sheet calls its handlers before it closes", () => {
  const calls = choose("Leave", (note) => (
    <DropdownMenuItem onClick={() => note("click")} onSelect={() => note("select")}>
      Leave
    </DropdownMenuItem>
  ));
  // "close" must come last: the handlers run while the sheet is still open.
  expect(calls).toEqual(["click", "select", "close"]);
});

test("a checkbox row stays, a radio row closes, a disabled one does nothing", () => {
  // A function, because every `choose` renders the rows afresh with a `note` that writes to its
  // own list.
  const rows = (note: (call: string) => void) => (
    <>
      <DropdownMenuCheckboxItem checked="indeterminate" onCheckedChange={(on) => note(`${on}`)}>
        Quiet
      </DropdownMenuCheckboxItem>
      <DropdownMenuRadioGroup value="date" onValueChange={note}>
        <DropdownMenuRadioItem value="name">Name</DropdownMenuRadioItem>
      </DropdownMenuRadioGroup>
      <DropdownMenuItem disabled asChild onSelect={() => note("select")}>
        <a href="#away">Away</a>
      </DropdownMenuItem>
    </>
  );
  // "indeterminate" counts as not checked in a sheet, so the press asks for true. No "close"
  // follows: the sheet stays for further choices.
  expect(choose("Quiet", rows)).toEqual(["true"]);
  cleanup();
  expect(choose("Name", rows)).toEqual(["name", "close"]);
  cleanup();
  // Neither "select" nor "close" may come, although the disabled row is drawn as a link through
  // `asChild`.
  expect(choose("Away", rows)).toEqual([]);
});

test("choosing from the menu of a row doesn't press the row", () => {
  const [pressRow, pin] = [vi.fn(), vi.fn()];
  render(
    // biome-ignore lint/a11y: any element that answers to clicks
    <div onClick={pressRow}>
      <ActionMenu
        mode="dropdown"
        items={[{ kind: "action", label: "Pin", onSelect: pin }]}
        trigger={<button type="button">More</button>}
      />
    </div>,
  );
  press("More");
  press("Pin");
  // The row's single press is the one on "More", which lies inside it. A click on "Pin" that went
  // on through React's tree would make it 2.
  expect([pressRow.mock.calls.length, pin.mock.calls.length]).toEqual([1, 1]);
});
