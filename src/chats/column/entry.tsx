export { LeftColumn } from "./LeftColumn";
export { openSearch } from "./search-field";
