import type { translate as translateText } from "@/i18n/i18n";
import type { SignInMethod } from "@/identity/api/config-api";

/** How the sign-in screen can prove who somebody is. */
export type ProofMethod = "password" | "magic_link" | "phone_otp";

const byPassword: readonly SignInMethod[] = ["password", "email", "username", "phone"];

/** What the screen offers, the first one to begin with. */
export function proofMethods(enabled: readonly SignInMethod[]): ProofMethod[] {
  const methods: ProofMethod[] = [];
  if (byPassword.some((method) => enabled.includes(method))) methods.push("password");
  if (enabled.includes("magic_link")) methods.push("magic_link");
  if (enabled.includes("phone")) methods.push("phone_otp");
  return methods;
}

const identifierKinds = ["email", "username", "phone"] as const;

/** The field that takes the name for a password: whatever the service knows people by. */
export function identifierFieldProps(
  enabled: readonly SignInMethod[],
  translate: typeof translateText,
) {
  const known = identifierKinds.filter(
    (kind) => enabled.includes(kind) || (kind === "email" && enabled.includes("password")),
  );
  const kinds = known.length > 0 ? known : (["email"] as const);
  const placeholder = kinds
    .map((kind) => translate(`ulmera.common.identifier.${kind}`))
    .join(" / ");
  const only = kinds.length === 1 ? kinds[0] : null;
  if (only === "email") return { type: "email", placeholder, autoComplete: "email" };
  if (only === "phone") return { type: "tel", placeholder, autoComplete: "tel" };
  return { type: "text", placeholder, autoComplete: "username" };
}
