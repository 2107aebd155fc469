export { BotKeyboardRows, BotKeyboardToggle } from "./BotKeyboard";
export { useBotKeyboard } from "./use-bot-keyboard";
