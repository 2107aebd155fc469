/*
 * Gives each kind of shared content its icon; the `Record` type makes leaving out a kind a type
 * error.
 */
import {
  ChartNoAxesColumn,
  FileText,
  Image,
  Link,
  ListChecks,
  type LucideIcon,
  Mic,
  Music,
} from "lucide-react";
import type { ContentTabId } from "@/derived/messages/content-kinds";

export const contentIcons: Record<ContentTabId, LucideIcon> = {
  media: Image,
  links: Link,
  files: FileText,
  voice: Mic,
  music: Music,
  polls: ChartNoAxesColumn,
  checklists: ListChecks,
};
