import { parseArgs } from "node:util";

export type Seed = "demo" | "large" | "empty";
export type Registration = "open" | "invite_only" | "request_access" | "closed";

export type ServiceOptions = {
  host: string;
  /** 0 takes a free port. */
  port: number;
  /** The directory of the database and the files. */
  data: string;
  seed: Seed;
  edition: "b2c" | "b2b";
  cycle: string;
  registration: Registration;
  /** Whether linked web pages are fetched. */
  previews: boolean;
};

const choices = {
  seed: ["demo", "large", "empty"],
  edition: ["b2c", "b2b"],
  registration: ["open", "invite_only", "request_access", "closed"],
  previews: ["on", "off"],
} as const;

function choose<Name extends keyof typeof choices>(
  name: Name,
  value: string,
): (typeof choices)[Name][number] {
  const found = choices[name].find((choice) => choice === value);
  if (!found) throw new Error(`--${name} takes ${choices[name].join(", ")}, not "${value}"`);
  return found;
}

export function parseOptions(args: string[], defaultData: string): ServiceOptions {
  const { values } = parseArgs({
    args,
    options: {
      host: { type: "string", default: "127.0.0.1" },
      port: { type: "string", default: "8080" },
      data: { type: "string", default: defaultData },
      seed: { type: "string", default: "demo" },
      edition: { type: "string", default: "b2c" },
      cycle: { type: "string", default: "beta" },
      registration: { type: "string", default: "open" },
      previews: { type: "string", default: "on" },
    },
  });
  const port = Number(values.port);
  if (!Number.isInteger(port) || port < 0 || port > 65535) {
    throw new Error(`--port takes a number from 0 to 65535, not "${values.port}"`);
  }
  return {
    host: values.host,
    port,
    data: values.data,
    seed: choose("seed", values.seed),
    edition: choose("edition", values.edition),
    cycle: values.cycle,
    registration: choose("registration", values.registration),
    previews: choose("previews", values.previews) === "on",
  };
}
