import { useState } from "react";

/**
 * The value, or the last one that there was: whatever shows it still needs it while it closes. Null and
 * undefined are no value.
 */
export function useStillShown<Value>(value: Value): Value {
  const [last, setLast] = useState(value);
  const isThere = value !== null && value !== undefined;
  if (isThere && value !== last) setLast(value);
  return isThere ? value : last;
}
