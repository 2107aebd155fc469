export { MiddleColumn } from "./column/entry";
