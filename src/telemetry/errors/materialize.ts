import type { Json } from "./records";

const isIndex = /^(?:0|[1-9]\d*)$/;

function fail(code: string): never {
  throw new TypeError(code);
}

function copy(value: unknown, path: Set<object>): Json {
  if (value === null || typeof value === "string" || typeof value === "boolean") return value;
  if (typeof value === "number" && Number.isFinite(value)) return value;
  if (typeof value !== "object") return fail("not_json");
  if (path.has(value)) fail("cyclic_json");
  path.add(value);
  try {
    return Array.isArray(value) ? copyList(value, path) : copyRecord(value, path);
  } finally {
    path.delete(value);
  }
}

/** The value of a property that anybody could list; getters don't run. */
function dataOf(owner: object, key: string | symbol): unknown {
  if (typeof key === "symbol") return fail("symbol_key");
  const property = Object.getOwnPropertyDescriptor(owner, key);
  return property?.enumerable && "value" in property ? property.value : fail("not_data_property");
}

function copyRecord(record: object, path: Set<object>): Json {
  const base = Object.getPrototypeOf(record);
  if (base !== null && base !== Object.prototype) fail("not_plain_json");
  // Without a base no key means anything but itself, "__proto__" neither. What `Object.create(null)`
  // gives is a hash table, three times as large: a history of them is what the page then cleans up.
  const result: Record<string, Json> = Object.setPrototypeOf({}, null);
  for (const key of Reflect.ownKeys(record)) {
    result[key as string] = copy(dataOf(record, key), path);
  }
  return result;
}

function copyList(list: readonly unknown[], path: Set<object>): Json {
  const result: Json[] = [];
  for (const key of Reflect.ownKeys(list)) {
    if (key === "length") continue;
    const item = dataOf(list, key);
    if (!isIndex.test(key as string) || Number(key) >= list.length) fail("array_property");
    result.push(copy(item, path));
  }
  return result.length === list.length ? result : fail("sparse_array");
}

/**
 * A copy that is JSON and nothing else. What JSON can't hold makes it fail, with a code as message,
 * instead of changing on the way as `JSON.stringify` would have it.
 */
export const materialize = (value: unknown): Json => copy(value, new Set());
