// @vitest-environment happy-dom
import { cleanup, render } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { type EscapeLevel, IsInCallContext, useEscape, useEscapeOfPrimitive } from "./escape";

// Unmounting takes each layer's entry out of the list that the whole module shares; a leftover
// would compete for Escape in the next test.
afterEach(cleanup);

let heard: string[] = [];

function Layer({ level }: { level: EscapeLevel }) {
  useEscape(level, true, () => heard.push(level));
  return null;
}

/**
 * Adds its entry in either state. A closed menu that is still mounted stands for one that is
 * fading away.
 */
function Menu({ level, state = "open" }: { level: number; state?: "open" | "closed" }) {
  useEscapeOfPrimitive(level);
  return <div role="menu" data-state={state} />;
}

function press(init: KeyboardEventInit = {}) {
  heard = [];
  const hearPrimitive = () => heard.push("menu");
  // Stands in for a primitive's own listener. The handler on the window captures the key earlier,
  // so "menu" is heard only when that handler lets the event through.
  document.addEventListener("keydown", hearPrimitive, true);
  document.body.dispatchEvent(
    new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true, ...init }),
  );
  document.removeEventListener("keydown", hearPrimitive, true);
  return heard;
}

test("only the topmost layer gets Escape, whatever came last", () => {
  const { rerender } = render([
    <Layer key="a" level="selection" />,
    <Layer key="b" level="chat" />,
  ]);
  expect(press()).toEqual(["selection"]);
  rerender([<Layer key="b" level="chat" />]);
  expect(press()).toEqual(["chat"]);
});

// The higher level wins: 50 over 4, then 120 over 50. In the last case both are 120, and the menu
// wins because its entry was added later.
test.each([
  ["a menu over the chat", 50, "selection", ["menu"]],
  ["an editor over a dialog", 50, "editor", ["editor"]],
  ["a question asked from an editor", 120, "editor", ["menu"]],
] as const)("%s comes first", (_, menuLevel, layer, expected) => {
  render([<Layer key="layer" level={layer} />, <Menu key="menu" level={menuLevel} />]);
  expect(press()).toEqual(expected);
});

test("a menu that fades away gives the key to what lies below it", async () => {
  const layer = <Layer key="layer" level="chat" />;
  const { rerender } = render([layer, <Menu key="menu" level={50} state="closed" />]);
  // The key is held back, and a new press is sent in a later frame, once the menu's entry is gone.
  expect(press()).toEqual([]);
  rerender([layer]);
  await vi.waitFor(() => expect(heard).toEqual(["chat"]));
});

test("a call lies over the chat, and below what is open in its own", () => {
  const call = [<Layer key="call" level="call" />, <Layer key="below" level="edit" />];
  const { rerender } = render(call);
  expect(press()).toEqual(["call"]);
  // Inside the call a composer list counts as 6 + 30 = 36, above the call's 30.
  const inCall = (
    <IsInCallContext key="in" value={true}>
      <Layer level="composerList" />
    </IsInCallContext>
  );
  rerender([...call, inCall]);
  expect(press()).toEqual(["composerList"]);
});

test("a held key and the end of a composition close nothing", () => {
  render(<Layer level="chat" />);
  // A repeated key is stopped for everybody, while one that belongs to a composition passes by
  // untouched and reaches the primitive's listener.
  expect(press({ repeat: true })).toEqual([]);
  expect(press({ isComposing: true })).toEqual(["menu"]);
});
