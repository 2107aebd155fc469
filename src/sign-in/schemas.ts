// The small build of the library: these screens are the first that people load.
import * as z from "zod/mini";
import type { TextKey } from "@/i18n/keys";

/** Complaints are keys: they follow the language on screen. */
const say = (key: TextKey): TextKey => key;

const email = z.email(say("ulmera.invite.emailInvalid"));
const filled = (complaint: TextKey) => z.string().check(z.trim(), z.minLength(1, complaint));
const required = say("ulmera.settings.security.errors.required");
const password = z.string().check(z.minLength(1, required));

export const loginSchema = (needsPassword: boolean) =>
  z.object({
    identifier: filled(required),
    password: needsPassword ? password : z.string(),
  });

export const registerSchema = (requiredConsents: readonly string[], needsInvite: boolean) =>
  z.object({
    email,
    inviteCode: needsInvite ? filled("ulmera.flow.blocked.inviteRequired") : z.string(),
    consents: z
      .record(z.string(), z.boolean())
      .check(z.refine((consents) => requiredConsents.every((key) => consents[key]))),
  });

export const forgotPasswordSchema = z.object({ email });

/** For codes that were sent and for those of a second factor. */
export const codeSchema = z.object({
  code: z.string().check(z.length(6, say("ulmera.flow.verify.fallback"))),
});

export const setPasswordSchema = z
  .object({
    password: z.string().check(z.minLength(8, say("ulmera.flow.setPassword.tooShort"))),
    confirmPassword: z.string(),
  })
  .check(
    z.refine(({ password, confirmPassword }) => password === confirmPassword, {
      path: ["confirmPassword"],
      error: say("ulmera.flow.setPassword.mismatch"),
    }),
  );

export const credentialsSchema = z.object({ email, password });
