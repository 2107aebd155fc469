import type { ServiceOptions } from "../options";
import { consentDocuments } from "./documents";
import type { Handlers } from "./routes";

/** What the service is told at its start and a test may change while it runs. */
export type Settings = Pick<ServiceOptions, "edition" | "cycle" | "registration" | "names"> & {
  methods: ("password" | "email" | "username" | "phone" | "magic_link")[];
  /** A sign-in with a password has to pass a further check. */
  protection: boolean;
};

export const makeSettings = ({
  edition,
  cycle,
  registration,
  names,
}: ServiceOptions): Settings => ({
  edition,
  cycle,
  registration,
  names,
  methods: ["password", "email", "magic_link"],
  protection: false,
});

/** Whether people may sign in this way; the names of `methods` say what they are known by. */
export function isOffered(
  { methods }: Settings,
  method: "password" | "magic_link" | "phone_otp",
): boolean {
  if (method === "magic_link") return methods.includes("magic_link");
  if (method === "phone_otp") return methods.includes("phone");
  return methods.some((known) => known !== "magic_link");
}

export const configHandlers = (settings: Settings): Handlers => ({
  config: {
    getPublicConfig: () => ({
      methods: settings.methods,
      registration: { mode: settings.registration },
      metadata: { distribution: settings.edition, cycle: settings.cycle },
      consents: { documents: consentDocuments },
    }),
  },
});
