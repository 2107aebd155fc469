export type { MentionInsert } from "./elements";
export type { CaretQuery, InputEvents } from "./input-events";
export { RichTextInput, type RichTextInputHandle } from "./RichTextInput";
