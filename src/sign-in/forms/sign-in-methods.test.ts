/*
 * Checks what the enabled methods lead to, each case flattened into one line of "proofs: type,
 * placeholder".
 */
import { expect, test } from "vitest";
import type { SignInMethod } from "@/identity/api/config-api";
import { identifierFieldProps, proofMethods } from "./sign-in-methods";

// With nothing enabled no proof is left, yet the field still asks for an email.
test.each<[SignInMethod[], string]>([
  [["password", "email", "magic_link"], "password magic_link: email, email"],
  [["username"], "password: text, username"],
  [["phone", "username"], "password phone_otp: text, username / phone"],
  [["phone"], "password phone_otp: tel, phone"],
  [["magic_link"], "magic_link: email, email"],
  [[], ": email, email"],
])("with %j people are offered what works", (enabled, expected) => {
  // ulmera.common.identifier.phone gives phone.
  const nameOf = (key: string) => key.split(".").at(-1) ?? "";
  const { type, placeholder } = identifierFieldProps(enabled, nameOf);
  expect(`${proofMethods(enabled).join(" ")}: ${type}, ${placeholder}`).toBe(expected);
});
