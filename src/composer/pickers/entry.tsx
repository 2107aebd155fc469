export { EmojiPickerPopover } from "./EmojiPickerPopover";
export { useComposerPickers } from "./use-composer-pickers";
