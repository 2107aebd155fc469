import { type ReactNode, Suspense } from "react";
import { lazyPart } from "@/shell/stale-code";
import { useOpenedOnce } from "@/ui/overlays/use-opened-once";
import type { PollCreateDialogProps } from "./PollCreateDialog";
import type { SchedulePickerProps } from "./SchedulePicker";
import type { TodoCreateDialogProps } from "./TodoCreateDialog";

export type { PollDraftResult } from "./PollCreateDialog";
export type { TodoDraftResult } from "./TodoCreateDialog";

const SchedulePicker = lazyPart(async () => (await import("./SchedulePicker")).SchedulePicker);
const PollDialog = lazyPart(async () => (await import("./PollCreateDialog")).PollCreateDialog);
const TodoDialog = lazyPart(async () => (await import("./TodoCreateDialog")).TodoCreateDialog);

/** A dialog whose code loads with its first opening, and which stays from then on. */
function Gate({ open, children }: { open: boolean; children: ReactNode }) {
  return useOpenedOnce(open) && <Suspense>{children}</Suspense>;
}

export const SchedulePickerGate = (props: SchedulePickerProps) => (
  <Gate open={props.open}>
    <SchedulePicker {...props} />
  </Gate>
);

export const PollDialogGate = (props: PollCreateDialogProps) => (
  <Gate open={props.open}>
    <PollDialog {...props} />
  </Gate>
);

export const TodoDialogGate = (props: TodoCreateDialogProps) => (
  <Gate open={props.open}>
    <TodoDialog {...props} />
  </Gate>
);
