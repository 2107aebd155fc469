/*
 * Draws the strip of icon buttons that leads to the sections of the emoji list. It keeps no state:
 * a click only reports the section's key, and the picker then scrolls the list and passes the new
 * `activeKey` back.
 */
import { Clock } from "lucide-react";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { emojiFont } from "./emoji-font";
import type { EmojiSection } from "./emoji-rows";

type EmojiRailProps = {
  sections: readonly EmojiSection[];
  /**
   * Undefined when there are no sections to mark.
   */
  activeKey: string | undefined;
  onChoose: (sectionKey: string) => void;
};

/** One button for each section of the list. */
export function EmojiRail({ sections, activeKey, onChoose }: EmojiRailProps) {
  return (
    <div
      className="flex min-h-9.5 justify-between sideways border-border border-t pt-1.5"
      onWheel={(event) => {
        // Turns vertical wheel movement into sideways scrolling: a `deltaY` of 100 adds 100 to
        // `scrollLeft`, which the browser keeps within its range.
        event.currentTarget.scrollLeft += event.deltaY;
      }}
    >
      {sections.map(({ key, title, icon }) => (
        <IconButton
          key={key}
          size="sm"
          shape="lg"
          // Its neighbours are too near for more.
          className="after:inset-x-0"
          title={title}
          tooltipSide="top"
          icon={
            icon ? <span className={cn("text-lg leading-none", emojiFont)}>{icon}</span> : <Clock />
          }
          active={key === activeKey}
          aria-pressed={key === activeKey}
          // The field that takes the emoji keeps its caret.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => onChoose(key)}
        />
      ))}
    </div>
  );
}
