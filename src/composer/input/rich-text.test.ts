// @vitest-environment happy-dom
import type { MessageEntity } from "@proto/ulmera/v1/domain/timeline_pb";
import { expect, test } from "vitest";
import {
  formattedText,
  inCanonicalOrder,
  mentionEntity,
  mentionNameEntity,
  plainEntity,
  preEntity,
  roleMentionEntity,
  textUrlEntity,
} from "@/text/formatted-text";
import { prepareOutgoingText } from "@/text/outgoing-text";
import { entitiesToInputDom } from "./build-tree";
import { copyRange, pastedContent } from "./clipboard";
import { sanitizeLinkHref } from "./link-href";
import { sanitizePastedHtml } from "./pasted-html";
import { inputDomToFormattedText } from "./read-tree";
import { tidy } from "./tidy";
import { detectEmojiTrigger, detectMentionTrigger, detectSlashTrigger } from "./triggers";

/**
 * The same id serves a user and a role: the reader goes by the chip's dataset, not by the form of
 * the id.
 */
const id = "0a0b0c0d-1111-4222-8333-444455556666";

/**
 * Each call throws out what the body held, so one region is attached at a time. It has to be
 * attached, because the caret can only be set in nodes of the document.
 */
function region(...nodes: (Node | string)[]): HTMLElement {
  const element = document.createElement("div");
  element.append(...nodes);
  document.body.replaceChildren(element);
  return element;
}

/**
 * Leaves out what an entity carries beyond its kind and range, such as the address of a link.
 */
const summary = (entities: readonly MessageEntity[]) =>
  entities.map(({ kind, offset, length }) => `${kind.case} ${offset} ${length}`);

// The ranges count characters of the whole text: in "a\nbc" the quote at 2 with length 1 is "b",
// and "c" follows it with no line feed between, since a quote ends its own line.
test.each([
  ["nested styles", "see the quay", [plainEntity("bold", 0, 12), plainEntity("italic", 4, 3)]],
  ["a quote between lines", "a\nbc", [plainEntity("blockquote", 2, 1)]],
  ["a link around code", "run it", [textUrlEntity("www.a.b", 0, 6), plainEntity("code", 4, 2)]],
  ["a block of code", "x = 1", [preEntity("py", 0, 5)]],
  [
    "mentions",
    "@lena Anna @crew",
    [mentionEntity(0, 5), mentionNameEntity(id, 6, 4), roleMentionEntity(id, 11, 5)],
  ],
  ["signs that are no markup", "a **b** c", [plainEntity("blockquote", 0, 9)]],
])("a message that is edited and not touched stays as it was: %s", (_, text, entities) => {
  const read = inputDomToFormattedText(region(...entitiesToInputDom(text, entities)));
  const message = formattedText(text, inCanonicalOrder(entities));
  // The reader yields no entity that carries "py", so the block of code only comes back through
  // prepareOutgoingText. The asterisks must come through it as plain characters.
  expect(prepareOutgoingText(read.text, read.entities, message)).toEqual(message);
});

test("entities come inner before outer, and crossing ones show every character once", () => {
  // Bold covers 0 to 4 and strike 2 to 6, which no tree can nest. Strike is cut where bold ends,
  // so 2 4 becomes 2 2 and "ef" stays plain.
  const crossing = [plainEntity("bold", 0, 4), plainEntity("strike", 2, 4)];
  const { text, entities } = inputDomToFormattedText(
    region(...entitiesToInputDom("abcdef", crossing)),
  );
  expect(text).toBe("abcdef");
  expect(summary(entities)).toEqual(["strike 2 2", "bold 0 4"]);
});

// In "a<br><br>" the first break has a sibling after it and counts, the last has none and doesn't.
// The search for something after a break climbs out of a strong but stops at a quote, so the "b"
// behind the quote changes nothing.
test.each([
  ["<br>", ""],
  ["a<br><br>", "a\n"],
  ["a<strong>b<br></strong>", "ab"],
  ["a<br>b", "a\nb"],
  ["<blockquote>a<br><br></blockquote>b", "a\nb"],
])("a line break that only holds a line open is no line feed: %s", (html, text) => {
  const element = region();
  element.innerHTML = html;
  expect(inputDomToFormattedText(element).text).toBe(text);
});

test.each([
  ["a<br>\n", "a\n"],
  ["<code>a<br>\n</code>", "a\n"],
  ["a\n", "a\n"],
])("an emptied last line is one line, however the browser holds it open: %j", (html, text) => {
  const element = region();
  element.innerHTML = html;
  // Without this step "a<br>\n" would read as "a\n\n": the break counts because text follows it.
  // Here the lone line feed is swapped for a second break, which is a filler; "a\n" gets a break
  // appended instead.
  tidy(element);
  expect(inputDomToFormattedText(element).text).toBe(text);
});

// A line that is itself a format, like the bold title, ends without a line feed, while a plain
// paragraph writes one. An empty bold cell leaves no format behind but still its tab, hence the
// two tabs in a row.
test.each([
  ["<p>one</p>\n  <p>two\n  words</p>", "one\ntwo words\n", []],
  ["<p style='font-weight: 700'>Title</p>", "Title", ["bold 0 5"]],
  ["<b style='font-weight:normal'><p>not <i>heavy</i></p></b>", "not heavy\n", ["italic 4 5"]],
  ["<div><div>in</div></div><ul><li>a</li><li>b</li></ul>", "in\na\nb\n", []],
  ["<span>a</span><br><span>b</span><br class='Apple-interchange-newline'>", "a\nb", []],
  [
    "<span>a<span class='Apple-converted-space'>&nbsp;</span></span><b>b</b>&nbsp;c",
    "a b\u00a0c",
    ["bold 2 1"],
  ],
  ["<pre>a\n  b\n</pre>", "a\n  b", ["code 0 5"]],
  ["<div style='white-space: pre-wrap'>a\n b</div>", "a\n b\n", []],
  ["<table><tr><td>10</td><td>20</td></tr></table>", "10\t20\n", []],
  [
    "<table><tr><td style='font-weight:bold'>a</td><td style='font-weight:bold'></td><td>b</td></tr></table>",
    "a\t\tb\n",
    ["bold 0 1"],
  ],
  ["see <a href='https://a.b/c'>this</a>", "see this", ["textUrl 4 4"]],
  ["<a href='javascript:alert(1)'>no</a><script>x</script><svg><text>y</text></svg>", "no", []],
  ["so<blockquote><p>said</p></blockquote>after", "sosaidafter", ["blockquote 2 4"]],
])("of pasted markup stays what a reader sees: %s", (html, text, expected) => {
  const read = inputDomToFormattedText(region(sanitizePastedHtml(html)));
  expect([read.text, summary(read.entities)]).toEqual([text, expected]);
});

test("a quote that was copied with the line below it brings no line with it", () => {
  const source = region();
  source.innerHTML = "<blockquote data-quote>said</blockquote><br>";
  const all = document.createRange();
  all.selectNodeContents(source);
  const data = new Map<string, string>();
  const clipboard = {
    setData: (type: string, text: string) => void data.set(type, text),
    getData: (type: string) => data.get(type) ?? "",
  } as DataTransfer;
  copyRange(source, all, clipboard);
  // The "so" behind the pasted nodes makes a leftover break visible: with text after it, it would
  // no longer be a filler and the result would be "said\nso".
  const pasted = () => inputDomToFormattedText(region(pastedContent(clipboard) ?? "", "so")).text;
  expect(pasted()).toBe("saidso");
  // In another window there is only the markup.
  data.delete("application/x-ulmera-copy");
  expect(pasted()).toBe("saidso");
});

// White space goes even from the middle, so the tab can't hide a scheme. A missing scheme becomes
// https, and null means that no link is made.
test.each([
  [" example.org/a b ", "https://example.org/ab"],
  ["HTTP://a.b", "HTTP://a.b"],
  ["tel:+7 900", "tel:+7900"],
  ["java\tscript:alert(1)", null],
  ["data:text/html,x", null],
  ["localhost:80", null],
  ["  ", null],
])("the address of a link: %j", (typed, expected) => {
  expect(sanitizeLinkHref(typed)).toBe(expected);
});

// An empty object means that no list opens. That differs from an empty query, which a bare @
// gives.
test.each([
  ["hi @", { mention: "" }],
  ["hi @Лена_1", { mention: "Лена_1" }],
  ["mail@le", {}],
  ["\u00a0@a", { mention: "a" }],
  ["/st", { slash: "st" }],
  ["/Start", {}],
  // After the space, Enter sends the command.
  ["/start ", {}],
  ["say /st", {}],
  ["the :sun", { emoji: "sun" }],
  ["at 10:30", {}],
])("what opens a list at the end of %j", (text, expected) => {
  const node = document.createTextNode(text);
  const element = region(node);
  // The detectors get only the region and find the caret through the selection, so the node must
  // be attached before this.
  document.getSelection()?.collapse(node, text.length);
  const found = {
    mention: detectMentionTrigger(element)?.query,
    slash: detectSlashTrigger(element)?.query,
    emoji: detectEmojiTrigger(element)?.query,
  };
  expect(found).toEqual({ mention: undefined, slash: undefined, emoji: undefined, ...expected });
});
