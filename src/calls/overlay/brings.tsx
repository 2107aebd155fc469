import type { Brings } from "@/shell/brings";
import { CallOverlay } from "./CallOverlay";

export const brings: Brings = { mounts: [CallOverlay] };
