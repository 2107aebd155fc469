export { ConnectingOverlay } from "./ConnectingOverlay";
