import { isText } from "./elements";
import { selectedRange } from "./places";

/**
 * The words that open a list at the caret: "@name", "/command" and ":emoji". A name or an emoji is
 * looked for in the caret's own text node only, a command must be all that was written.
 */

/** What stands after the trigger, and the place that a choice replaces. */
export type Trigger = { query: string; range: Range };

const afterAt = /(?:^|\s)@([\p{L}\p{N}_]*)$/u;
const afterColon = /(?:^|\s):([\p{L}\p{N}_+-]+)$/u;
const command = /^\/([a-z0-9_]*)$/;
/** A space ends the command: the list would take the Enter that sends it. */
const commandStart = /^\s*\/?[a-z0-9_]*$/;

export const detectMentionTrigger = (region: HTMLElement) => triggerBefore(region, afterAt);

export const detectEmojiTrigger = (region: HTMLElement) => triggerBefore(region, afterColon);

export function detectSlashTrigger(region: HTMLElement): Trigger | null {
  const caret = caretIn(region);
  // Most texts are no command: the first characters tell without reading all of a long one.
  if (!caret || !commandStart.test(caret.before)) return null;
  const written = region.textContent.replace(/[\u200b\u00a0]/g, " ").trim();
  const query = command.exec(written)?.[1];
  if (query === undefined) return null;
  const range = document.createRange();
  range.selectNodeContents(region);
  return { query, range };
}

/** No name is longer, and a long text takes its time. */
const longestQuery = 100;

function triggerBefore(region: HTMLElement, pattern: RegExp): Trigger | null {
  const caret = caretIn(region);
  const query = pattern.exec(caret?.before.slice(-longestQuery) ?? "")?.[1];
  if (!caret || query === undefined) return null;
  const range = document.createRange();
  range.setStart(caret.node, caret.before.length - query.length - 1);
  range.setEnd(caret.node, caret.before.length);
  return { query, range };
}

/** The text node that holds the caret, and its text up to there. */
function caretIn(region: HTMLElement): { node: Text; before: string } | null {
  const range = selectedRange(region);
  const node = range?.startContainer;
  if (!range?.collapsed || !isText(node)) return null;
  return { node, before: node.data.slice(0, range.startOffset) };
}
