import type { ClientStores, UlmeraClient } from "@/client/current-client";
import { Derived } from "@/lib/store/derived";

/** What is worked out from a client's records; gone with the client. */
export function perClient<Value extends object>(
  make: (stores: ClientStores) => Value,
): (client: Pick<UlmeraClient, "stores">) => Value {
  const known = new WeakMap<ClientStores, Value>();
  return ({ stores }) => {
    const value = known.get(stores) ?? make(stores);
    known.set(stores, value);
    return value;
  };
}

/** One derived value for each key, which everybody who looks shares. */
export function derivedByKey<Value>(
  compute: (key: string) => Value,
  isEqual?: (before: Value, now: Value) => boolean,
): (key: string) => Derived<Value> {
  const known = new Map<string, Derived<Value>>();
  return (key) => {
    const value = known.get(key) ?? new Derived(compute, isEqual, key);
    known.set(key, value);
    return value;
  };
}
