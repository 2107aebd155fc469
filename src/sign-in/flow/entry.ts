export { AuthFlowPage } from "./AuthFlowPage";
