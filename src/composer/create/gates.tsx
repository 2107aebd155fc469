/*
 * Puts dialogs behind lazy imports, so their code stays out of what loads at first. The props come
 * in as types only, since a plain import of a dialog would pull its code in again.
 */
import { Suspense } from "react";
import { lazyDialog } from "@/shell/lazy-part";
import type { PollCreateDialogProps } from "./PollCreateDialog";
import type { SchedulePickerProps } from "./SchedulePicker";
import type { TodoCreateDialogProps } from "./TodoCreateDialog";

const SchedulePicker = lazyDialog(async () => (await import("./SchedulePicker")).SchedulePicker);
const PollDialog = lazyDialog(async () => (await import("./PollCreateDialog")).PollCreateDialog);
const TodoDialog = lazyDialog(async () => (await import("./TodoCreateDialog")).TodoCreateDialog);

/** Brings the code of what is written in place of a message. */
export const loadCreation = () => Promise.all([PollDialog.load(), TodoDialog.load()]);

/**
 * The boundary has no fallback: nothing is drawn here while the code loads.
 */
export const SchedulePickerGate = (props: SchedulePickerProps) => (
  <Suspense>
    <SchedulePicker {...props} />
  </Suspense>
);

export const PollDialogGate = (props: PollCreateDialogProps) => (
  <Suspense>
    <PollDialog {...props} />
  </Suspense>
);

export const TodoDialogGate = (props: TodoCreateDialogProps) => (
  <Suspense>
    <TodoDialog {...props} />
  </Suspense>
);
