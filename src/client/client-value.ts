import { ValueStore } from "@/lib/store/value-store";
import { clientAtom } from "./current-client";

/**
 * A value that ends with its client: whoever signs in next finds nothing that somebody else opened,
 * chose or began. For everything of the signed-in user that a module holds.
 */
export function clientValue<Value>(initial: Value): ValueStore<Value> {
  const value = new ValueStore(initial);
  clientAtom.listen((client) => client ?? value.set(initial));
  return value;
}
