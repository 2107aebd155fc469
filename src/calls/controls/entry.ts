export { CallControlBar } from "./CallControlBar";
