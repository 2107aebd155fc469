export { LeftColumn } from "./column/entry";
