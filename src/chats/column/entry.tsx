export { LeftColumn } from "./LeftColumn";
