export { SmallCall } from "./SmallCall";
