import { AnimatePresence, motion } from "motion/react";
import { useState } from "react";
import { type ParticipantReaction, reactionsStore } from "@/derived/calls/reactions";
import { useRow } from "@/lib/store/hooks";
import { cn } from "@/ui/cn";
import { emojiFont } from "@/ui/emoji/emoji-font";

/** The emoji that somebody has sent, rising over their tile. */
export function Reactions({ identity }: { identity: string }) {
  const reactions = useRow(reactionsStore, identity) ?? [];
  return (
    <div className="pointer-events-none absolute inset-0 overflow-clip rounded-[inherit]">
      <AnimatePresence>
        {reactions.map((reaction, index) => (
          <Reaction key={reaction.id} reaction={reaction} index={index} />
        ))}
      </AnimatePresence>
    </div>
  );
}

const moves = { duration: 0.5, ease: "easeOut" } as const;

/** It rests 56 px above its start, but always inside the tile. */
function Reaction({ reaction, index }: { reaction: ParticipantReaction; index: number }) {
  // When an older one goes, the others stay where they are.
  const [shift] = useState(((index % 5) - 2) * 28);
  return (
    <motion.span
      initial={{ opacity: 0, y: 66, scale: 0.4 }}
      animate={{ opacity: 1, y: 0, scale: 1 }}
      exit={{ opacity: 0, y: -40, scale: 0.9 }}
      transition={moves}
      style={{ marginLeft: shift }}
      className={cn(
        "absolute bottom-[min(calc(var(--reaction-start)+56px),calc(100%-var(--reaction)-4px))] left-1/2 [translate:-50%] text-(length:--reaction) leading-none",
        emojiFont,
      )}
    >
      {reaction.emoji}
    </motion.span>
  );
}
