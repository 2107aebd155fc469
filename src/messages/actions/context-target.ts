type TodoItem = { readonly id: number; readonly text: string; readonly isDone: boolean };
type PollOption = { readonly id: number; readonly text: string; readonly isChosen: boolean };

/** What a message's menu was opened on. Taken at once: the menu takes the focus and the selection. */
export type ContextTarget = {
  /** The words that are selected in this message. */
  readonly selection: string;
  /** Those that are selected anywhere. */
  readonly selectionAnywhere: string;
  /** A mention, a tag or a command. */
  readonly entity: string;
  /** Of the picture or file under the pointer; empty for one on its way. */
  readonly mediaId: string | null;
  readonly todoItem: TodoItem | null;
  readonly pollOption: PollOption | null;
  /** Pictures reach the edges of the bubble. */
  readonly isMediaBubble: boolean;
  readonly isBigEmoji: boolean;
};

/** `element` lies in the message, under the pointer. */
export function captureContextTarget(element: Element): ContextTarget {
  const message = element.closest("[data-middle-message-id]");
  const near = (name: string) => element.closest<HTMLElement>(`[data-${name}]`)?.dataset ?? {};
  const selected = getSelection();
  const selectionAnywhere = selected?.isCollapsed === false ? selected.toString() : "";
  const anchor = selected?.anchorNode;
  // In Firefox the caret of a field stands in something that is no node to the page.
  const isHere = anchor instanceof Node && message?.contains(anchor) === true;
  const { todoItem, todoText = "", todoDone } = near("todo-item");
  const { pollOption, pollText = "", pollChosen } = near("poll-option");
  return {
    selection: isHere ? selectionAnywhere.trim() : "",
    selectionAnywhere,
    entity: element.closest("[data-ent]")?.textContent?.trim() ?? "",
    // The bubble itself bears this mark when it holds pictures.
    mediaId: element.closest<HTMLElement>("[data-media]:not([data-bubble])")?.dataset.media ?? null,
    todoItem: todoItem ? { id: Number(todoItem), text: todoText, isDone: todoDone === "1" } : null,
    pollOption: pollOption
      ? { id: Number(pollOption), text: pollText, isChosen: pollChosen === "1" }
      : null,
    isMediaBubble: message?.querySelector("[data-bubble][data-media]") != null,
    isBigEmoji: message?.querySelector("[data-emoji-big]") != null,
  };
}
