/*
 * Lists the status editor, loaded ahead, as work for the shell.
 */
import type { Brings } from "@/shell/brings";
import { loadAhead } from "@/shell/load-ahead";
import { StatusEditor } from "./loaded-parts";

export const brings: Brings = { work: [loadAhead(StatusEditor)] };
