import { AuthFlowPage } from "./flow/entry";
import { ForgotPasswordPage, LoginPage, RegisterPage } from "./forms/entry";

/** The screens of signing in by their addresses. */
export const screens = {
  "/auth": LoginPage,
  "/register": RegisterPage,
  "/forgot-password": ForgotPasswordPage,
  "/flow": AuthFlowPage,
};
