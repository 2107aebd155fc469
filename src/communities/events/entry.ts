export { deleteEventWithToast } from "./actions";
export { EventDetailsGate } from "./EventDetailsGate";
export { EventDialogGate } from "./EventDialogGate";
export { openEventDetails } from "./event-details";
export { LiveDot } from "./LiveDot";
