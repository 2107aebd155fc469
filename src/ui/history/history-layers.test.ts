// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createLayerStack, type LayerKind, type PageHistory } from "./history-layers";

// The stack opens, checks and gives up on lost steps by timers, and the fake history steps back by
// one, so the tests decide when each of these happens.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Like the browser's: a step back takes a moment and counts from where the page is by then. */
class FakeHistory implements PageHistory {
  entries: (object | null)[] = [{ idx: 0, key: "first" }];
  addresses = ["#/"];
  at = 0;
  readonly #listeners: (() => void)[] = [];

  address = () => this.addresses[this.at] ?? "";
  state = () => this.entries[this.at];
  push = (state: object) => {
    // Has to come before the next line, which moves `at` on and cuts off the entries ahead, as a
    // browser does on a push.
    this.addresses[this.at + 1] = this.address();
    this.entries = [...this.entries.slice(0, ++this.at), state];
  };
  replace = (state: object) => {
    this.entries[this.at] = state;
  };
  back = () => {
    // The place is read when the step is taken, not when it is asked for. At the first entry
    // nothing happens and no listener is called.
    setTimeout(() => {
      if (this.at === 0) return;
      this.at--;
      for (const listener of this.#listeners) listener();
    }, 10);
  };
  onPop = (listener: () => void) => void this.#listeners.push(listener);
  /** Somebody has written another address. */
  arriveFromOutside(): void {
    // An entry without a state and with a new address is how the stack recognizes that somebody
    // else has navigated.
    this.entries = [...this.entries.slice(0, ++this.at), null];
    this.addresses[this.at] = "#/elsewhere";
    for (const listener of this.#listeners) listener();
  }
}

function setUp() {
  const history = new FakeHistory();
  const stack = createLayerStack(history);
  const closed: string[] = [];
  return {
    history,
    stack,
    closed,
    open: (id: string, kind?: LayerKind) => {
      stack.open(id, () => closed.push(id), kind);
      // Lets the stack's zero-delay timer add the entry now, while a step back, which takes 10 ms,
      // stays under way.
      vi.advanceTimersByTime(0);
    },
    settle: () => vi.runAllTimers(),
  };
}

test("Back closes an editor on a page without a router too", () => {
  const { history, closed, open, settle } = setUp();
  // The state is null after Back here too, but the address is the old one, so this doesn't count
  // as being led elsewhere, which would spare the editor.
  history.entries = [null];
  open("editor", "editor");
  history.back();
  settle();
  expect(closed).toEqual(["editor"]);
});

test("Back closes the newest layer, then the one below", () => {
  const { history, closed, open, settle } = setUp();
  open("dialog");
  open("menu");
  // The router's own fields are copied into each new entry; without them it couldn't tell where it
  // is.
  expect(history.state()).toEqual({ idx: 0, key: "first", "ulmera:layers": ["dialog", "menu"] });
  history.back();
  settle();
  expect([closed, history.at]).toEqual([["menu"], 1]);
  history.back();
  settle();
  expect([closed, history.at]).toEqual([["menu", "dialog"], 0]);
});

test("a layer that closes by itself leaves its entry and closes nobody else", () => {
  const { history, stack, closed, open, settle } = setUp();
  open("dialog");
  open("menu");
  stack.release("menu");
  settle();
  // A released layer is forgotten before the step back, so its `close` isn't called when the pop
  // comes.
  expect([closed, history.at]).toEqual([[], 1]);
});

test("the entry of a lower layer waits until the one above has closed", () => {
  const { history, stack, open, settle } = setUp();
  open("lower");
  open("upper");
  stack.release("lower");
  settle();
  // The check looks only at the top of the current entry's list, and "upper" is still open. Once
  // it closes, the step to entry 1 uncovers "lower", which is closed as well, and a second step
  // follows.
  expect(history.at).toBe(2);
  stack.release("upper");
  settle();
  expect(history.at).toBe(0);
});

test("closing and opening in one turn keeps the entry", () => {
  const { history, stack, open, settle } = setUp();
  open("dialog");
  stack.release("dialog");
  // The check that `release` has put off finds the dialog registered again, and the dialog finds
  // its id on top of the current entry, so nothing is pushed.
  open("dialog");
  settle();
  expect([history.at, history.entries.length]).toEqual([1, 2]);
});

test("a layer that opens anew when Back uncovers its entry keeps it", () => {
  const { history, stack, open, settle } = setUp();
  const back = vi.spyOn(history, "back");
  open("search");
  history.push({ idx: 1 });
  stack.release("search");
  settle();
  // This listener runs after the stack's own. The stack must therefore put its check off after a
  // step of the user's, or it would see "search" closed and go back once more.
  history.onPop(() => open("search"));
  history.back();
  settle();
  expect([history.at, back.mock.calls.length]).toEqual([1, 1]);
});

test("whoever goes on beside a layer, and back, finds it open", () => {
  const { history, closed, open, settle } = setUp();
  open("form");
  history.push({ idx: 1 });
  history.push({ idx: 2 });
  // The first step shows router index 1, further on than the form's 0, so the form stays. The
  // second shows the entry that lists it, and only the third goes below that.
  for (const expected of [[], [], ["form"]]) {
    history.back();
    settle();
    expect(closed).toEqual(expected);
  }
});

test("a layer that opens while a step back runs gets its entry afterwards", () => {
  const { history, stack, closed, open, settle } = setUp();
  open("menu");
  stack.release("menu");
  // Half of the step's 10 ms: the dialog opens before the pop, which spares it because it is still
  // waiting for its entry.
  vi.advanceTimersByTime(5);
  open("dialog");
  settle();
  expect([closed, history.at]).toEqual([[], 1]);
  expect(history.state()).toMatchObject({ "ulmera:layers": ["dialog"] });
});

test("what the router's step back uncovers stays open", () => {
  const { history, stack, closed, settle } = setUp();
  history.push({ idx: 1 });
  // Opened without running the timers, so that `backTo` comes first. With an entry above index 1
  // the search would be closed on the way to index 0.
  stack.open("search", () => closed.push("search"));
  stack.backTo(0);
  settle();
  expect([closed, history.at]).toEqual([[], 1]);
  expect(history.state()).toMatchObject({ idx: 0, "ulmera:layers": ["search"] });
});

test("the router gets to its entry through the layers above it", () => {
  const { history, stack, closed, open, settle } = setUp();
  history.push({ idx: 1 });
  open("dialog");
  open("page of the dialog");
  const pushed = vi.fn(() => history.push({ idx: 1 }));
  stack.backTo(0);
  stack.afterBack(pushed);
  // Three steps are needed, from entry 3 down to 0. A push before the last one would land above
  // the layers instead of replacing the router's old entry.
  expect(pushed).not.toHaveBeenCalled();
  settle();
  expect(closed).toEqual(["page of the dialog", "dialog"]);
  expect(history.entries).toEqual([{ idx: 0, key: "first" }, { idx: 1 }]);
});

test("a layer outlives the router's replacing of its address", () => {
  const { history, stack, closed, open, settle } = setUp();
  open("dialog");
  // Drops the list of layers, as the router does. The index is still 0, so the stack puts the list
  // back before it adds the menu; otherwise Back from the menu would close the dialog too.
  history.replace({ idx: 0, key: "second" });
  open("menu");
  history.back();
  settle();
  expect(closed).toEqual(["menu"]);
  stack.release("dialog");
  settle();
  expect(history.at).toBe(0);
});

test("a step back that leads nowhere doesn't block the next layer", () => {
  const { history, stack, open, settle } = setUp();
  // Nobody has registered this layer, so the stack tries to leave the first entry as well. No pop
  // comes, and after a second it stops waiting.
  history.replace({ "ulmera:layers": ["of an earlier page"] });
  open("dialog");
  stack.release("dialog");
  settle();
  open("menu");
  settle();
  expect(history.state()).toEqual({ "ulmera:layers": ["menu"] });
});

test("whoever is led elsewhere has no dialog over it, and keeps an editor with all below", () => {
  const { history, stack, closed, open, settle } = setUp();
  // Fails if anything has closed by the time the listener is called.
  const told = vi.fn(() => expect(closed).toEqual([]));
  const stopTelling = stack.onLedElsewhere(told);
  open("search");
  open("dialog", "dialog");
  open("question", "dialog");
  settle();
  stack.leadElsewhere();
  // From the top down, as far as the search, which is a place and ends the round.
  expect(closed).toEqual(["question", "dialog"]);
  expect(told).toHaveBeenCalledTimes(1);
  stopTelling();
  open("editor", "editor");
  open("menu", "dialog");
  settle();
  history.arriveFromOutside();
  settle();
  // The menu lies above the editor and closes; the editor ends the round, so nothing below it is
  // closed.
  expect(closed).toEqual(["question", "dialog", "menu"]);
});

test("what waits for all that closes in a turn comes after the last step back", () => {
  const { history, stack, open, settle } = setUp();
  open("dialog");
  open("menu");
  const places: number[] = [];
  stack.release("menu");
  stack.afterClosing(() => places.push(history.at));
  stack.release("dialog");
  // Both steps back are still to come, from 2 to 1 and from 1 to 0, and the callback waits for the
  // second.
  expect(places).toEqual([]);
  settle();
  expect(places).toEqual([0]);
  // With nothing to close the callback still runs, by way of the same check.
  stack.afterClosing(() => places.push(history.at));
  settle();
  expect(places).toEqual([0, 0]);
});
