/*
 * Turns command line arguments into checked options for the service, and writes the help text
 * about them. Arguments are read as plain strings over a table of defaults, then numbers,
 * addresses and fixed choices are checked and converted. Whatever doesn't fit ends in a
 * StartProblem that says what would. The tables of defaults, explanations and choices are shared
 * by the help and the parsing, so both know the same options.
 */
import { isIPv4 } from "node:net";
import { parseArgs } from "node:util";
import { StartProblem } from "./core/start-problem";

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
  /** Further host names by which the service is reached, as a proxy in front of it has them. */
  names: string[];
  /**
   * Where pages find the sound and pictures of calls, as an IP address, when a proxy on this machine
   * stands before the service; "" without one.
   */
  address: string;
  /** Whether linked web pages are fetched. */
  previews: boolean;
};

/**
 * The values accepted for options with a fixed set. Both the check in choose and the help text
 * read them from here, so a new value has to be added only once.
 */
const choices = {
  seed: ["demo", "large", "empty"],
  edition: ["b2c", "b2b"],
  // Nobody could grant the access that somebody requests.
  registration: ["open", "invite_only", "closed"],
  previews: ["on", "off"],
} as const;

/**
 * Finds the value among the choices instead of casting it, so the result has the narrow type that
 * ServiceOptions needs. For example, a seed of "big" stops the start with a message listing demo,
 * large and empty.
 */
function choose<Name extends keyof typeof choices>(
  name: Name,
  value: string,
): (typeof choices)[Name][number] {
  const found = choices[name].find((choice) => choice === value);
  if (!found) {
    throw new StartProblem(`--${name} takes ${choices[name].join(", ")}, not "${value}".`);
  }
  return found;
}

/**
 * The keys are also the full list of options that the parser accepts. Everything is a string here
 * because parseArgs returns it so; conversion comes later in parseOptions.
 */
const defaults = {
  host: "127.0.0.1",
  port: "8080",
  data: "",
  seed: "demo",
  edition: "b2c",
  cycle: "beta",
  registration: "open",
  names: "",
  address: "",
  previews: "on",
};

/**
 * Typed by the keys of the defaults, so an option without an explanation doesn't compile. The
 * order here is the order of the help.
 */
const explanations: Record<keyof typeof defaults, string> = {
  host: "the address to listen on; 0.0.0.0 lets other machines in",
  port: "where to listen; 0 takes a free port",
  data: "the folder of the database and the files",
  seed: "whom and what a new database begins with",
  edition: "the first page: for everybody, or for a company with its calendar",
  cycle: "the stage of the release that pages name",
  registration: "who may make an account",
  names: "further host names by which a proxy reaches the service",
  address: "the IPv4 address for calls when a proxy stands before the service",
  previews: "whether linked web pages are fetched",
};

/** What each option does, and takes. */
export function helpText(defaultData: string): string {
  const lines = Object.entries(explanations).map(([name, explanation]) => {
    const option = name as keyof typeof defaults;
    const taken = option in choices ? choices[option as keyof typeof choices].join("|") : "…";
    const value = option === "data" ? defaultData : defaults[option];
    // An empty default adds nothing, so the line for seed ends in "(demo)" while the one for names
    // ends after its explanation.
    const usual = value && ` (${value})`;
    return `  ${`--${name} ${taken}`.padEnd(56)}${explanation}${usual}`;
  });
  return `Options, and what each is without being named:\n\n${lines.join("\n")}`;
}

function readArguments(args: string[]): typeof defaults {
  const names = Object.keys(defaults);
  const options = Object.fromEntries(names.map((name) => [name, { type: "string" } as const]));
  try {
    // Given values come last and replace the defaults. In its strict default mode parseArgs throws
    // on unknown options and on stray words.
    return { ...defaults, ...parseArgs({ args, options }).values };
  } catch (error) {
    // Only the first sentence of Node's message is kept, and the list of valid options takes the
    // place of the rest.
    const [sentence] = (error as Error).message.split(". ");
    const known = names.map((name) => `--${name}`).join(", ");
    throw new StartProblem(`${sentence}. The options are ${known}.`);
  }
}

export function parseOptions(args: string[], defaultData: string): ServiceOptions {
  const values = readArguments(args);
  const port = Number(values.port);
  // Text that is no number becomes NaN, which fails the integer check just as 80.5 does.
  if (!Number.isInteger(port) || port < 0 || port > 65535) {
    throw new StartProblem(`--port takes a number from 0 to 65535, not "${values.port}".`);
  }
  if (values.address && !isIPv4(values.address)) {
    throw new StartProblem(`--address takes an IPv4 address, not "${values.address}".`);
  }
  // The listening host always leads the names. Host "localhost" with names "One, two" gives
  // localhost, one and two; without further names the empty piece after the comma is filtered out.
  return {
    host: values.host,
    port,
    data: values.data || defaultData,
    seed: choose("seed", values.seed),
    edition: choose("edition", values.edition),
    cycle: values.cycle,
    registration: choose("registration", values.registration),
    names: `${values.host},${values.names}`
      .toLowerCase()
      .split(/[\s,]+/)
      .filter(Boolean),
    address: values.address,
    previews: choose("previews", values.previews) === "on",
  };
}
