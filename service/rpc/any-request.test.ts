/*
 * Throws random requests at the service's unary methods and accepts two outcomes: a result, or a
 * refusal whose code doesn't stand for a failure. The methods are gathered first, with a transport
 * that notes each call and rejects it. Every round then picks a method, builds a request from its
 * schema and sends it as one of two users. Ids are read from the database at that moment, so later
 * requests can name what earlier ones made. The choices are drawn from one seeded generator.
 */
import {
  create,
  type DescField,
  type DescMessage,
  type DescMethod,
  ScalarType,
} from "@bufbuild/protobuf";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { FileRefSchema } from "@proto/ulmera/v1/domain/media_pb";
import { type Uuid, UuidSchema } from "@proto/ulmera/v1/domain/uuid_pb";
import { expect, test } from "vitest";
import { dayMs } from "@/lib/durations";
import { createRpcClients, type RpcClients } from "@/wire/rpc-clients";
import { UlmeraError } from "@/wire/ulmera-error";
import { makeCommunity } from "../chats/test-tools";
import { idOf } from "../core/ids";
import { startScene, to } from "../messages/test-scene";
import { randomFrom } from "../seed/random";
import type { TestService } from "../testing";

/**
 * With more than 100 methods, that is fewer than 30 requests for each on average.
 */
const REQUESTS = 3000;
/** To see a failure again: SEED=1234 npx vitest run any-request */
const seed = Number(process.env.SEED ?? Math.floor(Math.random() * 1e6));

type Call = (request: object) => Promise<unknown>;
type Method = { client: string; method: DescMethod };

/** Every method, found by calling them all on a line that leads nowhere. */
function allMethods(): Method[] {
  const found: Method[] = [];
  let client = "";
  // Reads `client` as it stands during the call. The list is returned without waiting, so a call
  // has to reach this function before it returns.
  const note = (method: DescMethod) => {
    // Streams are left out, as the test awaits one result for each request.
    if (method.methodKind === "unary") found.push({ client, method });
    return Promise.reject(new Error("leads nowhere"));
  };
  for (const [name, calls] of Object.entries(createRpcClients({ unary: note, stream: note }))) {
    client = name;
    for (const call of Object.values(calls as Record<string, Call>)) {
      // The rejection is expected. Unhandled, it would fail the test run.
      Promise.resolve(call({})).catch(() => {});
    }
  }
  return found;
}

/** Where the ids of a field lie, by a word in its name. */
const tables = {
  timeline: "timelines",
  chat: "chats",
  user: "users",
  role: "roles",
  invite: "invites",
  folder: "folders",
  notification: "notifications",
  call: "calls",
  event: "chat_events",
  soundpack: "soundpacks",
};

/**
 * The order matters: the first six are the usual texts, picked from alone four times in five. Put
 * odd ones behind them.
 */
const texts = [
  "hello",
  "@anna https://a.b",
  "a_handle",
  "FREQ=DAILY",
  "UTC",
  "a_bot",
  "FREQ=YEARLY;BYMONTH=2;BYMONTHDAY=30",
  "",
  " ",
  "\ud800",
  "a\0b",
  "www.",
  "%_'\";--",
];
const bytes = ["", "[1]", '[""]', "[1e400]", "{"].map((text) => new TextEncoder().encode(text));
const small = [0, 1, 2, 3, 50];
const extreme = [-1, 101, 2 ** 31 - 1, -(2 ** 31)];
/**
 * Used for signed and unsigned fields alike, hence nothing negative. The second is one that a
 * plain number can't hold exactly.
 */
const extreme64 = [0n, 2n ** 53n + 1n, 2n ** 63n - 1n];

/** Fills requests with what exists, what could exist, and what nobody should send. */
class Requests {
  /**
   * Each draw moves it on, so a draw added or moved changes all later requests of the same seed.
   */
  readonly #random: () => number;
  readonly #service: TestService;
  readonly #files: readonly object[];

  constructor(random: () => number, service: TestService, files: readonly object[]) {
    this.#random = random;
    this.#service = service;
    this.#files = files;
  }

  /**
   * Gives undefined for an empty list, in spite of the cast; `#id` counts on that when a table has
   * no rows.
   */
  pick<Item>(items: readonly Item[]): Item {
    return items[Math.floor(this.#random() * items.length)] as Item;
  }

  make(schema: DescMessage, depth = 0): object {
    if (schema === UuidSchema) return this.#id("");
    if (schema === FileRefSchema && this.#random() < 0.8) return this.pick(this.#files);
    const message: Record<string, unknown> = {};
    for (const member of schema.members) {
      // Deeper fields are left out more often, which ends schemas that contain themselves: 15% at
      // the top, 30% one level down, and from depth 6 on (0.15 + 0.9 > 1) all of them.
      if (this.#random() < 0.15 + depth * 0.15) continue;
      if (member.kind === "oneof") {
        const field = this.pick(member.fields);
        message[member.localName] = { case: field.localName, value: this.#value(field, depth) };
      } else message[member.localName] = this.#value(member, depth);
    }
    return create(schema, message);
  }

  #value(field: DescField, depth: number): unknown {
    // A function, so that each item of a list is drawn anew.
    const one = () => {
      if (field.message === UuidSchema) return this.#id(field.name);
      if (field.message) return this.make(field.message, depth + 1);
      if (field.enum) return this.#random() < 0.01 ? 99 : this.pick(field.enum.values).number;
      return this.#scalar(field.scalar);
    };
    return field.fieldKind === "list"
      ? Array.from({ length: this.pick([0, 1, 2, 12]) }, one)
      : one();
  }

  #scalar(type: ScalarType | undefined): unknown {
    const isUsual = this.#random() < 0.8;
    switch (type) {
      case ScalarType.STRING:
        return this.pick(isUsual ? texts.slice(0, 6) : texts);
      case ScalarType.BOOL:
        return this.#random() < 0.5;
      case ScalarType.BYTES:
        return this.pick(isUsual ? bytes.slice(0, 1) : bytes);
      case ScalarType.INT64:
      case ScalarType.UINT64:
        return isUsual ? BigInt(this.pick(small)) : this.pick(extreme64);
      case ScalarType.UINT32:
        // Has a list of its own, because the negative numbers in `extreme` don't fit an unsigned
        // field.
        return this.pick([...small, 2 ** 32 - 1]);
      default:
        return this.pick(isUsual ? small : extreme);
    }
  }

  /** An id of the kind that the field names, of another kind, or none. */
  #id(name: string): Uuid {
    // The first word that fits wins, in the order of `tables`: a name with both `chat` and `user`
    // in it counts as a chat.
    const named = Object.entries(tables).find(([word]) => name.includes(word))?.[1];
    const table = named && this.#random() < 0.9 ? named : this.pick(Object.values(tables));
    const ids = this.#service.engine.database.all<{ id: string }>(`SELECT id FROM ${table}`);
    // Half of these have the right length of 16 bytes; the others are too short.
    const length = this.pick([16, 16, 0, 5]);
    const other = create(UuidSchema, { value: new Uint8Array(length) });
    return (this.#random() < 0.9 && idOf(this.pick(ids)?.id ?? "")) || other;
  }
}

test(`whatever is asked, the answer is a result or a refusal (seed ${seed})`, async () => {
  const { service, scene, anna, oleg } = await startScene();
  await makeCommunity(service, anna, [oleg], { kind: ChatKind.FORUM });
  const { timelineId } = await makeCommunity(service, oleg, [anna], { handle: "open_house" });
  const poll = { question: { text: "When?" }, options: [{ text: "Now" }, { text: "Later" }] };
  await service.as(anna).timeline.sendMessage({ ...to(timelineId), poll });

  const requests = new Requests(randomFrom(seed), service, [scene.file({ image: {} })]);
  const methods = allMethods();
  // Guards the loop below: with few methods found, it would pass and prove little.
  expect(methods.length).toBeGreaterThan(100);
  for (let count = 0; count < REQUESTS; count++) {
    const { client, method } = requests.pick(methods);
    const request = requests.make(method.input);
    const clients = service.as(requests.pick([anna, oleg]));
    const calls = clients[client as keyof RpcClients] as unknown as Record<string, Call>;
    try {
      await calls[method.localName]?.(request);
    } catch (error) {
      // Clients repeat the codes 2, 4 and 14; 13 is a fault of the service.
      const isRefusal = error instanceof UlmeraError && ![2, 4, 13, 14].includes(error.code);
      if (!isRefusal) throw new Error(`${method.name} fails`, { cause: error });
    }
  }
  // The service must also be able to start on whatever the requests have left behind.
  await service.restart();
  // What waits for its time comes, and does no harm either.
  service.clock.advance(dayMs);
  await service.as(anna).sync.getUserState({});
  await service.stop();
});
