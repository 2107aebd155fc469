export { AuthLoadingPage } from "./AuthLoadingPage";
