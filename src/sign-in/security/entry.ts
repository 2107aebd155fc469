export { SecurityFlowPage } from "./SecurityFlowPage";
