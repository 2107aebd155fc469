/*
 * Decodes exported telemetry from protobuf bytes into plain objects, by small tables instead of
 * generated classes. A table maps field numbers to names and readers; `read` walks a message by
 * it, and `message` wraps that into a reader again, so readers nest from single values up to a
 * whole export. `requireExport` checks the outer framing in steps when a body arrives.
 * `readExport` decodes it fully later, and can still throw for a body that passed the check.
 */
import { BinaryReader, WireType } from "@bufbuild/protobuf/wire";
import type { Steps } from "../core/turns";

/** What pages and the desktop app export, in plain words. Times are epoch milliseconds. */
export type TelemetryRecord = {
  kind: "span" | "log" | "metric";
  /** Who speaks: the attributes of its resource. */
  resource: Values;
  scope: string;
  name: string;
  attributes: Values;
  /** All that only some kinds have: `body` and `severity` of a log, `events` and `error` of a span. */
  [further: string]: unknown;
};

type Values = { [name: string]: unknown };
/**
 * Called when the tag has been read already. It has to consume exactly one value, so that the next
 * tag follows.
 */
type Read = (reader: BinaryReader) => unknown;
/** By its number: the name of a field and how it's read; "many" for one that comes again and again. */
type Fields = { [number: number]: readonly [name: string, read: Read, many?: "many"] };

/**
 * Single fields that weren't sent are missing from the result, and of one sent twice the last
 * counts. Fields marked "many" start as empty lists, so callers can go through them without
 * asking.
 */
function read(bytes: Uint8Array, fields: Fields): Values {
  const reader = new BinaryReader(bytes);
  const found: Values = {};
  for (const [name, , many] of Object.values(fields)) if (many) found[name] = [];
  while (reader.pos < reader.len) {
    const [number, type]: [number, WireType] = reader.tag();
    const field = fields[number];
    if (!field) {
      // An unknown field still has to be passed by its wire type, else the next tag would be read
      // from the middle of its value.
      reader.skip(type, number);
      continue;
    }
    const [name, readValue, many] = field;
    const value = readValue(reader);
    if (many) (found[name] as unknown[]).push(value);
    else found[name] = value;
  }
  return found;
}

/** `fields` is a function, for messages may hold themselves. */
const message =
  (fields: () => Fields, shown: (values: Values) => unknown = (values) => values): Read =>
  (reader) =>
    shown(read(reader.bytes(), fields()));

const text: Read = (reader) => reader.string();
const whole: Read = (reader) => reader.int32();
const flag: Read = (reader) => reader.bool();
const float: Read = (reader) => reader.double();
/**
 * Exact up to 2^53 - 1; larger whole numbers are rounded by the conversion.
 */
const large: Read = (reader) => Number(reader.int64());
const count: Read = (reader) => Number(reader.fixed64());
const signed: Read = (reader) => Number(reader.sfixed64());
/**
 * Nanoseconds to milliseconds. The division comes before `Number`, as nanoseconds of our days are
 * beyond its exact range: 1_700_000_000_250_000_000 becomes 1_700_000_000_250, and a remainder is
 * cut off.
 */
const time: Read = (reader) => Number(BigInt(reader.fixed64()) / 1_000_000n);
const hex: Read = (reader) => Buffer.from(reader.bytes()).toString("hex");

/**
 * A key that wasn't sent reads as an empty one. When a key comes twice, the later value stays.
 */
const pairs = (list: unknown): Values =>
  Object.fromEntries((list as Values[]).map(({ key = "", value }) => [key, value]));

/** A value of any type. Exactly one of its fields is there. */
const anyValue: Read = message(
  () => ({
    1: ["value", text],
    2: ["value", flag],
    3: ["value", large],
    4: ["value", float],
    5: [
      "value",
      message(
        () => ({ 1: ["list", anyValue, "many"] }),
        ({ list }) => list,
      ),
    ],
    6: [
      "value",
      message(
        () => ({ 1: ["list", pair, "many"] }),
        ({ list }) => pairs(list),
      ),
    ],
    7: ["value", hex],
  }),
  ({ value }) => value,
);
/**
 * `anyValue` and `pair` refer to each other. That works because the tables are built when a
 * message is read, and both constants exist by then.
 */
const pair: Read = message(() => ({ 1: ["key", text], 2: ["value", anyValue] }));

/**
 * Turns the list of pairs into an object. The table of the message has to mark `attributes` as
 * "many", for `pairs` needs a list even when none were sent.
 */
const withAttributes = ({ attributes, ...values }: Values): Values => ({
  ...values,
  attributes: pairs(attributes),
});

const spanEvent = message(
  () => ({ 1: ["at", time], 2: ["name", text], 3: ["attributes", pair, "many"] }),
  withAttributes,
);
const status = message(() => ({ 2: ["message", text], 3: ["code", whole] }));
const ERROR = 2;

const span = message(
  () => ({
    1: ["traceId", hex],
    2: ["spanId", hex],
    4: ["parentSpanId", hex],
    5: ["name", text],
    7: ["startedAt", time],
    8: ["endedAt", time],
    9: ["attributes", pair, "many"],
    11: ["events", spanEvent, "many"],
    15: ["status", status],
  }),
  ({ status: ended, ...values }) => {
    // A span without a status has no code and so gets no `error`. A failed one without a message
    // gets an empty string, so test for the presence of `error`, not for its truth.
    const { code, message: error = "" } = (ended ?? {}) as Values;
    return { kind: "span", ...withAttributes(values), ...(code === ERROR && { error }) };
  },
);

/**
 * `name` stands before the spread values: it stays empty only when the log brought none.
 */
const log = message(
  () => ({
    1: ["at", time],
    2: ["severity", whole],
    5: ["body", anyValue],
    6: ["attributes", pair, "many"],
    9: ["traceId", hex],
    10: ["spanId", hex],
    12: ["name", text],
  }),
  (values) => ({ kind: "log", name: "", ...withAttributes(values) }),
);

/**
 * A point carries its number either as a float or as a signed integer. Both fields fill `value`,
 * so readers of a record needn't tell them apart.
 */
const numberPoint = message(
  () => ({
    3: ["at", time],
    4: ["value", float],
    6: ["value", signed],
    7: ["attributes", pair, "many"],
  }),
  withAttributes,
);
const histogramPoint = message(
  () => ({
    3: ["at", time],
    4: ["count", count],
    5: ["sum", float],
    9: ["attributes", pair, "many"],
  }),
  withAttributes,
);
/**
 * Takes away the wrapper around the points, so that a metric holds the list itself.
 */
const points = (point: Read): Read =>
  message(
    () => ({ 1: ["points", point, "many"] }),
    (values) => values.points,
  );

/**
 * The three field numbers are different types of metric and share one name. A metric of another
 * type is read without `points`. Attributes belong to the points here, hence the empty object.
 */
const metric = message(
  () => ({
    1: ["name", text],
    3: ["unit", text],
    5: ["points", points(numberPoint)],
    7: ["points", points(numberPoint)],
    9: ["points", points(histogramPoint)],
  }),
  (values) => ({ kind: "metric", attributes: {}, ...values }),
);

const scope = message(
  () => ({ 1: ["name", text] }),
  ({ name }) => name,
);
const resource = message(
  () => ({ 1: ["list", pair, "many"] }),
  ({ list }) => pairs(list),
);

/**
 * `scope` and `resource` may be missing, as single fields are when they weren't sent. The lists
 * are there in any case.
 */
type Scoped = { scope?: string; records: TelemetryRecord[] };
type Exported = { resource?: Values; scopes: Scoped[] };

/**
 * Also the list of what can be exported: a path without an entry is refused.
 */
const recordsByPath: { [path: string]: Read } = { traces: span, logs: log, metrics: metric };

/** Sources, scopes and their records. */
const LEVELS = 3;
/** Fields that one step passes. */
const STEP = 2000;

/** Throws when the body is no export. What its records say is read only when somebody looks. */
export function* requireExport(path: string, body: Uint8Array, levels = LEVELS): Steps {
  // As this is a generator, nothing is checked until its first step is run, and this error too
  // appears only then.
  if (!recordsByPath[path]) throw new Error(`Nothing is exported to ${path}.`);
  const reader = new BinaryReader(body);
  for (let passed = 1; reader.pos < reader.len; passed++) {
    const [number, type]: [number, WireType] = reader.tag();
    // Opens every nested field above the last level, whatever its number. With three levels that
    // means sources and then scopes; records are passed over by their length, unread.
    if (type === WireType.LengthDelimited && levels > 1) {
      yield* requireExport(path, reader.bytes(), levels - 1);
    } else reader.skip(type, number);
    // Pauses after fields 2000, 4000 and so on, so that a long body doesn't hold up other work.
    // Each nested call counts its own fields.
    if (passed % STEP === 0) yield;
  }
}

/** The records of one export. Throws when the body isn't one. */
export function readExport(path: string, body: Uint8Array): TelemetryRecord[] {
  const record = recordsByPath[path];
  if (!record) throw new Error(`Nothing is exported to ${path}.`);
  const scoped = message(() => ({ 1: ["scope", scope], 2: ["records", record, "many"] }));
  const exported = message(() => ({ 1: ["resource", resource], 2: ["scopes", scoped, "many"] }));
  const { sources } = read(body, { 1: ["sources", exported, "many"] });
  // Flattens sources and scopes into one list in the order of the export, and gives each record
  // the resource and scope it came under. An empty body has no sources and gives an empty list.
  return (sources as Exported[]).flatMap(({ resource: source = {}, scopes }) =>
    scopes.flatMap(({ scope: name = "", records }) =>
      records.map((each) => ({ ...each, resource: source, scope: name })),
    ),
  );
}
