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
