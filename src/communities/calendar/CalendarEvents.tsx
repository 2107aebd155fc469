/*
 * Draws one meeting in two forms: a chip placed by pixels and lanes in a day's column, and a pill
 * on a single line. Both take their colour from the chat through the variable --pc, hand the whole
 * item to onOpen when clicked, and follow minuteClock so that they fade once the meeting is over.
 * The chip is also told by its call participants whether the meeting is live, and fits its text to
 * its height.
 */
import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { motion } from "motion/react";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { formatClockTime } from "@/derived/events/event-texts";
import { isOccurrenceLive, occurrenceOf } from "@/derived/events/occurrences";
import { useDerived, useValue } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { peerColorVar } from "@/ui/peer/colours";
import { LiveDot } from "../events/entry";
import type { PositionedItem } from "./day-layout";

export type OpenItem = (item: AgendaItem) => void;

/** A meeting has the colour of its chat. */
const colourOf = ({ event }: AgendaItem) =>
  ({ "--pc": peerColorVar(uuidToString(event?.chatId)) }) as React.CSSProperties;

/**
 * Works only on an element that also gets the style of colourOf: the border, the background and
 * the text all read --pc from there.
 */
const tinted =
  "overflow-hidden border-l-3 border-l-[hsl(var(--pc))] bg-[linear-gradient(hsl(var(--pc)/var(--peer-tint))_0_0)] bg-card text-left text-[hsl(var(--pc))] hover:brightness-112";

/**
 * From this height on, the time has a line of its own under the title; below it, the time stands
 * before the title on one line.
 */
const twoLinesPx = 40;

/** The place of a lane in its day's column. */
export const lanePlace = ({ lane, lanes }: { lane: number; lanes: number }) => ({
  left: `calc(${(lane * 100) / lanes}% + 2px)`,
  width: `calc(${100 / lanes}% - 4px)`,
});

type ChipProps = { entry: PositionedItem; order: number; onOpen: OpenItem };

/** A meeting in the column of its day. */
export function CalendarEventChip({ entry, order, onOpen }: ChipProps) {
  // The entry also carries its lane, counted from 0. For lane 1 of 2, lanePlace gives a left of
  // 50% + 2px and a width of 50% - 4px, so neighbours stay 4 px apart.
  const { item, topPx, heightPx } = entry;
  const { callParticipants } = ulmera().stores;
  const now = useValue(minuteClock);
  // Kept apart from the end time: a meeting that runs over its end isn't faded as long as it is
  // live.
  const isLive = useDerived(
    () => isOccurrenceLive(item, minuteClock.get(), callParticipants),
    [item, callParticipants],
  );
  // Chips come in one after another, 0.03 s apart by order: the fourth (order 3) waits 0.09 s, and
  // from order 8 on the wait stays at 0.24 s. Once this is set, later changes of opacity start
  // without that delay.
  const [isThere, setThere] = useState(false);
  const { startMs, endMs } = occurrenceOf(item);
  const hasTwoLines = heightPx >= twoLinesPx;
  // Sets 24 px aside and fills the rest with lines of 15 px. A height of 60 gives 36 / 15 = 2.4,
  // so two lines; a height of 20 would give a negative number, which Math.max lifts to one line.
  const titleLines = Math.max(1, Math.floor((heightPx - 24) / 15));
  return (
    <motion.button
      type="button"
      onClick={() => onOpen(item)}
      initial={{ opacity: 0, scale: 0.94 }}
      animate={{ opacity: endMs < now && !isLive ? 0.45 : 1, scale: 1 }}
      exit={{ opacity: 0, transition: { duration: 0.15 } }}
      whileTap={{ scale: 0.97 }}
      // Only its coming waits for those before it.
      transition={{
        duration: 0.22,
        ease: [0.2, 0, 0, 1],
        delay: isThere ? 0 : Math.min(order, 8) * 0.03,
      }}
      onAnimationComplete={() => setThere(true)}
      style={{ ...colourOf(item), ...lanePlace(entry), top: topPx, height: heightPx - 2 }}
      className={cn(
        "@container absolute flex flex-col rounded-sm pr-0.5 pl-1.25 text-2xs leading-[0.9375rem]",
        hasTwoLines ? "py-0.75" : "justify-center",
        tinted,
        focusRing,
      )}
    >
      <span
        className={cn(
          "@max-[3.5rem]:text-clip! w-full font-semibold",
          // A long word would leave a narrow line to the dot before it.
          isLive && "@max-[3.5rem]:break-all",
          hasTwoLines ? "line-clamp-(--lines)" : "truncate",
        )}
        style={{ "--lines": titleLines } as React.CSSProperties}
      >
        {isLive && <LiveDot className="@max-[3.5rem]:mr-1 mr-1.5 ml-0.5 size-1.5 ring-2" />}
        {!hasTwoLines && (
          <span className="@max-[3.5rem]:hidden font-normal">{formatClockTime(startMs)} </span>
        )}
        {item.event?.title}
      </span>
      {hasTwoLines && (
        <span className="@max-[3.5rem]:text-clip w-full truncate tabular-nums">
          {formatClockTime(startMs)}
          <span className="@max-[3.5rem]:hidden">–{formatClockTime(endMs)}</span>
        </span>
      )}
    </motion.button>
  );
}

type PillProps = { item: AgendaItem; isAllDay?: boolean; onOpen: OpenItem };

/** A meeting on one line. */
export function CalendarEventPill({ item, isAllDay = false, onOpen }: PillProps) {
  // A pill fades by its end time alone; unlike the chip, it doesn't ask whether the meeting is
  // still live.
  const now = useValue(minuteClock);
  return (
    <button
      type="button"
      onClick={() => onOpen(item)}
      style={colourOf(item)}
      className={cn(
        "relative block h-4.5 w-full truncate rounded-[4px] px-1 font-semibold text-2xs leading-4.5",
        tinted,
        focusRing,
        item.endsAtMs < now && "opacity-45",
      )}
    >
      {!isAllDay && (
        <span className="font-normal tabular-nums max-sm:hidden">
          {formatClockTime(Number(item.occursAtMs))}{" "}
        </span>
      )}
      {item.event?.title}
    </button>
  );
}

/**
 * The start belongs in the key because occurrences of a repeated event share its id: one at 1000
 * and one at 2000 end in :1000 and :2000 and stay distinct among their siblings.
 */
export const itemKey = ({ event, occursAtMs }: AgendaItem): string =>
  `${uuidToString(event?.id)}:${occursAtMs}`;
