/** No picture in a message is larger. */
const boxPx = { width: 420, height: 400 };
/** Smaller ones are drawn larger than they are. */
const leastSidePx = 200;
const leastWidthPx = 120;
/** So that words below a picture have room. */
const leastWidthWithTextPx = 320;

/** How wide a picture is drawn in a message. Its height follows from its proportions. */
export function mediaBubbleSize(
  width: number,
  height: number,
  { hasText = false }: { hasText?: boolean } = {},
): number {
  const fitting = Math.min(boxPx.width / width, boxPx.height / height, 1);
  const longer = Math.max(width, height) * fitting;
  const scale = longer < leastSidePx ? (fitting * leastSidePx) / longer : fitting;
  return Math.round(Math.max(width * scale, hasText ? leastWidthWithTextPx : leastWidthPx));
}
