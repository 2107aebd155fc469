export { FloatingCallWindow } from "./FloatingCallWindow";
export { MinimizedCallCard } from "./MinimizedCallCard";
