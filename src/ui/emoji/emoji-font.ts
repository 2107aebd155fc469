/** Without it some systems draw the older emoji as black and white signs of a text font. */
export const emojiFont =
  "font-['Apple_Color_Emoji','Segoe_UI_Emoji','Noto_Color_Emoji',sans-serif]";
