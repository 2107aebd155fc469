export { loadCreation, PollDialogGate, SchedulePickerGate, TodoDialogGate } from "./gates";
export { useCreation } from "./use-creation";
export { useScheduling } from "./use-scheduling";
