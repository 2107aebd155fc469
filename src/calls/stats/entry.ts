export { CallObserver } from "./CallObserver";
