import { EmojiPicker } from "@/ui/emoji/EmojiPicker";

/** The emoji of a phone, in the place of its keyboard: from edge to edge below the island. */
export function EmojiPanel({ onSelect }: { onSelect: (emoji: string) => void }) {
  return (
    <div
      data-no-swipe-back=""
      className="-mx-(--island-pad) mt-2 mb-[calc(-1*max(var(--island-pad),var(--safe-bottom)))] border-border border-t bg-island px-3 pt-2 pb-[max(0.25rem,var(--safe-bottom))]"
    >
      <EmojiPicker className="w-full max-w-none" onSelect={onSelect} />
    </div>
  );
}
