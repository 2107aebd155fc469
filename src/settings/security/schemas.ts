/*
 * Validates the input for a new password, a new email address and a verification code, with
 * translated messages that are looked up when a check fails.
 */
import * as z from "zod/mini";
import { translate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";

const say = (key: KeyTail<"ulmera.settings.security.errors.">) => ({
  error: () => translate(`ulmera.settings.security.errors.${key}`),
});
const required = z.string().check(z.minLength(1, say("required")));

export const changePasswordSchema = z
  .object({
    currentPassword: required,
    newPassword: z.string().check(z.minLength(8, say("passwordLength"))),
    confirm: required,
  })
  .check(
    z.refine(({ newPassword, confirm }) => newPassword === confirm, {
      path: ["confirm"],
      ...say("passwordMismatch"),
    }),
  );

export const changeEmailSchema = z.object({ newEmail: z.email(say("email")) });

/**
 * Trimming runs first, so a code of three spaces becomes empty and fails the length check.
 */
export const verificationCodeSchema = z.object({
  code: z.string().check(z.trim(), z.minLength(1, say("required"))),
});
