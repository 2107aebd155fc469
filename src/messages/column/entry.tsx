export { ChatColumn } from "./loaded-parts";
export { MiddleColumn } from "./MiddleColumn";
