export { type CallEnd, reportEnd } from "./ending";
export { cancelJoin } from "./joining";
export { leaveCall } from "./leaving";
export { OutgoingCallScreen } from "./OutgoingCallScreen";
