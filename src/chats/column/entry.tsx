export { LeftColumn } from "./LeftColumn";
export { isListKnown } from "./left-state";
export { openSearch } from "./search-field";
