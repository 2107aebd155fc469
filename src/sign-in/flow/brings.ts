/*
 * Has the shell place `LinkQuestion` above the routes, independent of a single page.
 */
import type { Brings } from "@/shell/brings";
import { LinkQuestion } from "./LinkQuestion";

export const brings: Brings = { aboveRoutes: [LinkQuestion] };
