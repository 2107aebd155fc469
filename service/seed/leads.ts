import { accountByEmail, type Reader } from "../identity/accounts";

export const PASSWORD = "ulmera-demo";

/** The people of the demo data to sign in as. */
const leads = {
  anna: "owns most chats",
  oleg: "moderates for her",
  emily: "is verified and wants to be asked before a chat",
  tom: "has only just come",
  new: "hasn’t chosen a name yet",
} as const;

export const emailOf = (name: string): string => `${name}@ulmera.test`;

/** Says who can sign in, as long as the accounts of the demo data are there. */
export function signInLines(reader: Reader): string[] {
  const present = Object.entries(leads).filter(([name]) => accountByEmail(reader, emailOf(name)));
  if (present.length === 0) return [];
  return [
    `Sign in with the password ${PASSWORD} as`,
    ...present.map(([name, is]) => `  ${emailOf(name).padEnd(18)} who ${is}`),
  ];
}
