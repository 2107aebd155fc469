export { isListKnown, LeftColumn } from "./column/entry";
