type Table = readonly (readonly [pattern: RegExp, name: string])[];

const nameIn = (table: Table, userAgent: string): string | undefined =>
  table.find(([pattern]) => pattern.test(userAgent))?.[1];

/** Browsers name those that they want to be taken for, so the first match counts. */
const browsers: Table = [
  [/Edg\//, "Edge"],
  [/OPR\//, "Opera"],
  [/Chrome\//, "Chrome"],
  [/Firefox\//, "Firefox"],
  [/Safari\//, "Safari"],
];

/** A phone by the same maker says that it is "like Mac OS X": it has to be asked first. */
const systems: Table = [
  [/Windows/, "Windows"],
  [/iPhone|iPad|iOS/, "iOS"],
  [/Macintosh|Mac OS X/, "macOS"],
  [/Android/, "Android"],
  [/Linux/, "Linux"],
];

/** What a person calls the program that sent a request: "Firefox on Linux". */
export function describeUserAgent(userAgent: string | null | undefined): string {
  if (!userAgent) return "Unknown device";
  const browser = nameIn(browsers, userAgent) ?? "Browser";
  return `${browser} on ${nameIn(systems, userAgent) ?? "Unknown OS"}`;
}
