// @vitest-environment happy-dom

import type { MessageEntity } from "@proto/ulmera/v1/domain/timeline_pb";
import { cleanup, fireEvent, render } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { plainEntity, preEntity, textUrlEntity } from "@/text/formatted-text";
import { renderMessageText } from "./MessageText";

afterEach(() => {
  cleanup();
  // A clock left fake would stand still for later tests, and their waiting would not end as it
  // should.
  vi.useRealTimers();
});

/**
 * Gives back the paragraph around the text, so its inner markup is just what was rendered.
 */
const draw = (text: string, entities: readonly MessageEntity[] = []) =>
  render(<p>{renderMessageText(text, entities)}</p>).container.firstElementChild as HTMLElement;

/** The elements without their looks. */
const short = (element: Element) =>
  element.innerHTML.replace(/ (class|target|rel|data-ent)="[^"]*"/g, "");

test.each([
  [
    "see www.a.example/b. Now",
    [],
    'see <a href="https://www.a.example/b.">www.a.example/b.</a> Now',
  ],
  ["https://localhost", [], "https://localhost"],
  [
    "one two three",
    [plainEntity("bold", 0, 13), plainEntity("italic", 4, 3)],
    "<strong>one <em>two</em> three</strong>",
  ],
  ["to http://a.example", [plainEntity("bold", 0, 19)], "<strong>to http://a.example</strong>"],
  [
    "http://a.example now",
    [textUrlEntity("b.example", 0, 20), plainEntity("italic", 17, 3)],
    '<a href="https://b.example">http://a.example <em>now</em></a>',
  ],
  ["abc", [plainEntity("bold", 2, 2), plainEntity("bold", 0, 0)], "abc"],
])("%s", (text, entities, expected) => {
  expect(short(draw(text, entities))).toBe(expected);
});

test("a text buried in styles is readable", () => {
  // All of them cover the same three letters. Drawing stops at twenty levels and puts out the bare
  // words there, so the stack and the page hold.
  const buried = Array.from({ length: 20_000 }, () => plainEntity("bold", 0, 3));
  expect(draw("abc", buried).textContent).toBe("abc");
});

test("code is marked by the highlighter, which lets no markup through", async () => {
  const code = 'const a = "<img src=x onerror=alert(1)>";';
  // The bold lies over "const" within the code, and must neither split the block nor take letters
  // from it.
  const element = draw(code, [plainEntity("bold", 0, 5), preEntity("typescript", 0, code.length)]);
  // True at once, before the highlighter has loaded, since the plain text is drawn first.
  expect(element.querySelector("code")?.textContent).toBe(code);
  await vi.waitFor(() => expect(element.querySelector(".hljs-keyword")?.textContent).toBe("const"));
  // The tag was written inside a string of the code. It has to come out as letters, not as an
  // element.
  expect(element.querySelector("img")).toBeNull();
  expect(element.querySelector("code")?.textContent).toBe(code);
});

test("a spoiler's first press stays in it, and it closes five seconds after the last one", () => {
  vi.useFakeTimers();
  const onClick = vi.fn();
  const { getByRole } = render(
    // biome-ignore lint/a11y: the message around it
    <div onClick={onClick}>{renderMessageText("secret", [plainEntity("spoiler", 0, 6)])}</div>,
  );
  const spoiler = getByRole("button");
  const isOpen = () => spoiler.getAttribute("aria-expanded") === "true";
  fireEvent.click(spoiler);
  // The first press opens the spoiler, and the element around it hears nothing.
  expect([isOpen(), onClick.mock.calls.length]).toEqual([true, 0]);
  vi.advanceTimersByTime(4000);
  fireEvent.click(spoiler);
  // Once the words are shown, a press goes through to what surrounds them.
  expect(onClick).toHaveBeenCalledOnce();
  vi.advanceTimersByTime(4000);
  // 8000 ms have passed since the first press, more than the 5000 it stays open. The second press
  // at 4000 started the time anew, so it lasts until 9000.
  expect(isOpen()).toBe(true);
});
