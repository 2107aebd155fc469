/*
 * Picks a brand icon and a device icon from a user agent string by testing patterns in order. An
 * unknown browser gets no brand icon, while an unknown device counts as a monitor.
 */
import { type LucideIcon, Monitor, Smartphone, Tablet } from "lucide-react";
import {
  type BrandIconData,
  braveIcon,
  chromeIcon,
  firefoxIcon,
  operaIcon,
  safariIcon,
} from "./brand-icons";

/** Most browsers also name the one that they descend from, so the first match counts. */
const browserIcons: readonly (readonly [RegExp, BrandIconData | null])[] = [
  [/Edg\//, null],
  [/OPR\/|Opera/, operaIcon],
  [/Brave/, braveIcon],
  [/Firefox\//, firefoxIcon],
  [/Chrome\//, chromeIcon],
  [/Safari\//, safariIcon],
];

export const browserIconFromUserAgent = (userAgent = ""): BrandIconData | null =>
  browserIcons.find(([pattern]) => pattern.test(userAgent))?.[1] ?? null;

/**
 * Tablets come first, since an iPad may also say Mobile.
 */
export function deviceIconFromUserAgent(userAgent = ""): LucideIcon {
  if (/iPad|Tablet/.test(userAgent)) return Tablet;
  return /Mobile|Android|iPhone/.test(userAgent) ? Smartphone : Monitor;
}
