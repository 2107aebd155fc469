export { ScreenButtons } from "./ScreenButtons";
