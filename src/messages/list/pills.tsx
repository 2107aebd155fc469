/*
 * Draws what stands between the messages: dates, dividers, notices and buttons. The pills share
 * one string of classes, while a divider is a line with text in it. Day headers and times are
 * derived from the date or row handed in. Names arrive inside a sentence with the marks of
 * `markedName`, and are split off here to be set in bold.
 */
import type { ComponentProps, ReactNode } from "react";
import type { MessageRow } from "@/derived/messages/message-row";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { formatDayHeader, messageTimeLabel } from "@/text/dates";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { splitNames } from "./marked-text";

/** The look of everything that stands in the middle of the list. */
export const pillStyles =
  "wrap-anywhere max-w-full text-balance rounded-2xl bg-island/90 px-3 py-1 text-center text-xs leading-[1.125rem] shadow-(--hairline)";

const PillRow = ({ children }: { children: ReactNode }) => (
  <div className="flex justify-center py-1">{children}</div>
);

/**
 * The header depends on the clock as well as on the date, so the present minute is read inside the
 * derivation.
 */
export const useDayHeader = (date: number): string =>
  useDerived(() => formatDayHeader(date, minuteClock.get()), [date]);

export function DatePill({ date }: { date: number }) {
  // The space above is larger than below (`pt-3` against `pb-1`), unlike the even `py-1` of
  // `PillRow`.
  return (
    <div className="flex justify-center pt-3 pb-1">
      <span className={cn(pillStyles, "font-semibold")}>{useDayHeader(date)}</span>
    </div>
  );
}

/** A line across the list that says what begins below it. */
export function Divider({ isQuiet = false, children }: { isQuiet?: boolean; children: ReactNode }) {
  // The lines are the `before` and `after` pseudo-elements: both have `flex-1`, so they share the
  // width that the text leaves and keep it centred.
  return (
    <div
      className={cn(
        "flex items-center gap-3 pt-4 text-xs before:h-px before:flex-1 after:h-px after:flex-1",
        isQuiet
          ? "text-muted-foreground before:bg-border-strong after:bg-border-strong"
          : "font-semibold text-accent before:bg-accent/35 after:bg-accent/35",
      )}
    >
      {children}
    </div>
  );
}

export function UnreadDivider() {
  const translate = useTranslate();
  return <Divider>{translate("ulmera.middle.list.unreadMessages")}</Divider>;
}

/** A sentence about what happened, and when. */
export function ServicePill({ row, children }: { row: MessageRow; children: ReactNode }) {
  return (
    <PillRow>
      <span className={cn(pillStyles, "text-muted-foreground")}>
        {children}
        <TimeStamp row={row} />
      </span>
    </PillRow>
  );
}

/** A notice that leads somewhere. */
export function PillButton({ className, ...props }: ComponentProps<"button">) {
  // `className` is taken out of the props and merged, since the spread at the end would otherwise
  // replace the whole look. The same spread lets a caller override `type`.
  return (
    <PillRow>
      <button
        type="button"
        className={cn(
          pillStyles,
          "text-muted-foreground transition-colors hover:text-foreground",
          focusRing,
          className,
        )}
        {...props}
      />
    </PillRow>
  );
}

/**
 * Follows the text of a notice within the same pill. The no-break space ties the dot to the last
 * word, and `whitespace-nowrap` keeps the label itself on one line.
 */
export function TimeStamp({ row: { message } }: { row: MessageRow }) {
  const label = useDerived(() => messageTimeLabel(message), [message]);
  // Without a label the dot would stand alone, so nothing is drawn.
  if (!label) return null;
  return (
    <time
      dateTime={new Date(Number(message.createdAtMs)).toISOString()}
      className="whitespace-nowrap tabular-nums"
    >
      {`\u00a0· ${label}`}
    </time>
  );
}

/** A sentence with its marked names in bold. */
export const NamedText = ({ text }: { text: string }) =>
  splitNames(text).map(({ text: part, isName }, index) =>
    isName ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of one sentence keep their places
      <b key={index} className="font-semibold text-foreground">
        {part}
      </b>
    ) : (
      part
    ),
  );
