export { cancelJoin } from "./joining";
export { leaveCall } from "./leaving";
export { OutgoingCallScreen } from "./OutgoingCallScreen";
export { tellOfRemoval } from "./tell-of-removal";
