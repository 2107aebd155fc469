export { AuthPageShell } from "./AuthPageShell";
export { ConsentList, type Consents } from "./ConsentList";
export { FlowErrorText } from "./FlowErrorText";
export { FormField } from "./FormField";
export { authRoute, LeaveFor, useGo, useLeaveSignedIn } from "./navigation";
export { OtpCodeInput } from "./OtpCodeInput";
export { UnreachablePage } from "./UnreachablePage";
export { type FlowRequest, useFlowRequest } from "./use-flow-request";
