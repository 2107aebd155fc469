export { CallView } from "./CallView";
