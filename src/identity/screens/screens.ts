import { AuthFlowPage } from "./flow/AuthFlowPage";
import { ForgotPasswordPage } from "./sign-in/ForgotPasswordPage";
import { LoginPage } from "./sign-in/LoginPage";
import { RegisterPage } from "./sign-in/RegisterPage";

/** The screens of signing in by their addresses. */
export const screens = {
  "/auth": LoginPage,
  "/register": RegisterPage,
  "/forgot-password": ForgotPasswordPage,
  "/flow": AuthFlowPage,
};
