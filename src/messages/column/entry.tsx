export { loadColumn } from "./loaded-parts";
export { MiddleColumn } from "./MiddleColumn";
