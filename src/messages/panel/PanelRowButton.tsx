/*
 * Draws a row of a panel as a button: an icon tile, then a title above a smaller line. The styles
 * and the text can also be used without the button.
 */
import type { LucideIcon } from "lucide-react";
import { IconTile } from "@/ui/controls/IconTile";
import { focusRing } from "@/ui/controls/styles";

export const panelRowStyles =
  "flex min-h-14.5 w-full items-center gap-3 rounded-xl px-2 text-left hover:bg-tint-hover";

/**
 * A link differs just in the colour of its title.
 */
type TextProps = { title: string; sub: string; isLink?: boolean };

/** The two lines of a row. */
export const PanelRowText = ({ title, sub, isLink = false }: TextProps) => (
  <span className="min-w-0 flex-1">
    <b className={`block truncate font-semibold ${isLink ? "text-primary-text" : ""}`}>{title}</b>
    <small className="block truncate text-muted-foreground text-xs">{sub}</small>
  </span>
);

/**
 * Whatever isn't the icon or the click is passed on to the text.
 */
type Props = TextProps & { icon: LucideIcon; onClick: () => void };

/** A row that leads to what it names. */
export const PanelRowButton = ({ icon: Icon, onClick, ...text }: Props) => (
  <button type="button" onClick={onClick} className={`${panelRowStyles} ${focusRing}`}>
    <IconTile icon={<Icon />} className="size-9 rounded-lg" />
    <PanelRowText {...text} />
  </button>
);
